import type { Theme } from '../../../theme/themes';

/**
 * For words without a bubble of their own. Their ground shows on a wallpaper
 * only, where it keeps them legible whatever its colour.
 */
export const onWallpaper = (theme: Theme, color = theme.textSecondary) => ({
  color,
  backgroundColor: theme.chatBackground,
});
