import { memo } from 'react';

import { useTheme } from '../../../theme/ThemeProvider';
import { leftToRight } from '../../../utils/leftToRight';
import { hostOf } from '../text/linkSafety';
import { openLinkWithWarning } from '../text/openLink';
import { SharedRow } from './SharedRow';

export const SharedLink = memo(function SharedLink({ url }: { url: string }) {
  const theme = useTheme();
  return (
    <SharedRow
      icon="link"
      color={theme.brand}
      title={leftToRight(hostOf(url).replace(/^www\./, '') || url)}
      detail={leftToRight(url)}
      end="open-outline"
      onPress={() => openLinkWithWarning(url)}
    />
  );
});
