import { memo } from 'react';

import { useTranslation } from '../../../i18n';
import { openScreen } from '../../../services/openConversation';
import { useTheme } from '../../../theme/ThemeProvider';
import { formatListTime } from '../../../utils/date';
import type { StatusAuthor } from '../status';
import { warmStatuses } from '../statusFeed';
import { FeedRow } from './FeedRow';
import { SegmentedRing } from './SegmentedRing';

type Props = {
  author: StatusAuthor;
  /** Times are written from here, so rows are drawn anew when it changes. */
  today: string;
};

export const openStatusesOf = (authorId: string): void =>
  openScreen('status/[authorId]', { authorId });

/** Somebody who shares something. */
export const AuthorRow = memo(function AuthorRow({ author }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { authorId, authorName } = author;
  return (
    <FeedRow
      testID="status-author"
      label={t('updatesTab', 'viewStatusOf', { name: authorName })}
      title={authorName}
      line={formatListTime(author.latestAt)}
      onPressIn={() => void warmStatuses([authorId])}
      onPress={() => openStatusesOf(authorId)}
      face={
        <SegmentedRing
          name={authorName}
          url={author.avatarUrl}
          count={author.statuses.length}
          unseen={author.unseen}
          color={theme.brand}
          seenColor={theme.border}
        />
      }
    />
  );
});
