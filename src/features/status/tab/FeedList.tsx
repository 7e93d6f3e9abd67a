import { FlashList, type FlashListRef } from '@shopify/flash-list';
import { useScrollToTop } from 'expo-router';
import { memo, useCallback, useEffect, useMemo, useRef } from 'react';
import { StyleSheet, View } from 'react-native';

import { useSheetMargin } from '../../../components/Canopy';
import { ListCell } from '../../../components/ListCell';
import { LoadFailed } from '../../../components/LoadFailed';
import { SectionHeader } from '../../../components/SectionHeader';
import { StateView } from '../../../components/StateView';
import { usePullToRefresh } from '../../../components/usePullToRefresh';
import { useScreenVisible } from '../../../components/useScreenVisible';
import { useToday } from '../../../components/useToday';
import { Waiting } from '../../../components/Waiting';
import { useTranslation } from '../../../i18n';
import { layout, spacing } from '../../../theme/tokens';
import { AuthorRow } from './AuthorRow';
import { type FeedItem, feedItems, keyOfItem } from './feedItems';
import {
  awaitStatusFeed,
  followStatusFeed,
  loadStatusFeed,
  useStatusFeed,
} from './feedStore';
import { OwnRow } from './OwnRow';
import { ViewerAhead } from './ViewerAhead';

type Props = { onAdd: () => void; onPrivacy: () => void };

const kindOf = ({ kind }: FeedItem) => kind;

/** What one shares oneself, then what others do. */
export const FeedList = memo(function FeedList({ onAdd, onPrivacy }: Props) {
  const today = useToday();
  const feed = useStatusFeed();
  const items = useMemo(() => feedItems(feed), [feed]);
  const list = useRef<FlashListRef<FeedItem>>(null);
  useScrollToTop(list);
  const margin = useSheetMargin();
  const { refreshControl } = usePullToRefresh(loadStatusFeed);

  const renderItem = useCallback(
    ({ item }: { item: FeedItem }) => {
      switch (item.kind) {
        case 'mine':
          return (
            <>
              <Heading title="status" />
              <OwnRow onAdd={onAdd} onPrivacy={onPrivacy} />
            </>
          );
        case 'header':
          return <Heading title={item.title} />;
        case 'author':
          return <AuthorRow author={item.author} today={today} />;
        default:
          return <Nobody state={item.kind} />;
      }
    },
    [today, onAdd, onPrivacy],
  );

  return (
    <>
      <Following />
      <ViewerAhead />
      <FlashList
        ref={list}
        testID="status-list"
        data={items}
        keyExtractor={keyOfItem}
        getItemType={kindOf}
        renderItem={renderItem}
        CellRendererComponent={ListCell}
        refreshControl={refreshControl}
        contentContainerStyle={[styles.list, margin]}
      />
    </>
  );
});

/** By itself: the list would measure itself anew whenever a screen covers it. */
function Following() {
  const isVisible = useScreenVisible();
  useEffect(
    () => (isVisible ? followStatusFeed() : awaitStatusFeed()),
    [isVisible],
  );
  return null;
}

function Heading({
  title,
}: {
  title: 'status' | 'recentUpdates' | 'viewedUpdates';
}) {
  const { t } = useTranslation();
  return (
    <View style={styles.heading}>
      <SectionHeader
        title={
          title === 'viewedUpdates'
            ? t('updatesTab', title)
            : t('updates', title)
        }
      />
    </View>
  );
}

function Nobody({ state }: { state: 'loading' | 'failed' | 'empty' }) {
  const { t } = useTranslation();
  if (state === 'loading')
    return (
      <View style={styles.waiting}>
        <Waiting />
      </View>
    );
  if (state === 'failed')
    return (
      <LoadFailed
        title={t('people', 'serverUnreachable')}
        message={t('chat', 'checkConnection')}
        onRetry={() => void loadStatusFeed()}
      />
    );
  return (
    <StateView
      icon="aperture-outline"
      title={t('updates', 'emptyTitle')}
      message={t('updates', 'emptyMessage')}
    />
  );
}

const styles = StyleSheet.create({
  list: { paddingTop: spacing.xs, paddingBottom: spacing.lg },
  heading: { paddingHorizontal: layout.screenGutter, paddingTop: spacing.xs },
  waiting: { height: 160 },
});
