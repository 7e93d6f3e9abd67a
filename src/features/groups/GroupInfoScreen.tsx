import { StyleSheet, View } from 'react-native';

import { Card } from '../../components/Card';
import { LongPage } from '../../components/LongPage';
import { NavigationRow } from '../../components/NavigationRow';
import { Screen } from '../../components/Screen';
import { SectionHeader } from '../../components/SectionHeader';
import { usePaneWidth } from '../../components/splitView';
import { useTranslation } from '../../i18n';
import { useAuthStore } from '../../services/authStore';
import { openConversation } from '../../services/openConversation';
import { layout, spacing } from '../../theme/tokens';
import { SharedInChat } from '../chat/shared/SharedInChat';
import { Description } from './Description';
import { ExitGroup } from './ExitGroup';
import { GroupHead } from './GroupHead';
import { GroupSafety } from './GroupSafety';
import { MemberList } from './MemberList';
import { useGroupInfo } from './useGroupInfo';

/** One group: what it is, who is in it, and what its admins decide. */
export function GroupInfoScreen({ id }: { id: string }) {
  const ownUserId = useAuthStore((state) => state.session?.user.id);
  return ownUserId ? <Page key={id} id={id} ownUserId={ownUserId} /> : null;
}

const WIDEST = 640;

function Page({ id, ownUserId }: { id: string; ownUserId: string }) {
  const { t } = useTranslation();
  const room = Math.min(usePaneWidth(), WIDEST) - 2 * layout.screenGutter;
  const width = room - 2 * spacing.md;
  const group = useGroupInfo(id, ownUserId);
  const isIn = group.membership === 'in';
  return (
    <Screen toTheEdge>
      <LongPage contentContainerStyle={styles.content}>
        <GroupHead group={group} />
        {group.conversation && (
          <>
            <Description group={group} />
            <Card>
              <NavigationRow
                icon="search"
                label={t('chatMenu', 'searchInChat')}
                onPress={() => openConversation({ id, search: '1' })}
              />
            </Card>
            <View>
              <SectionHeader title={t('groupInfo', 'shared')} />
              <Card style={styles.shared}>
                <SharedInChat conversationId={id} width={width} isGroup />
              </Card>
            </View>
            <GroupSafety group={group} />
            {isIn && <MemberList group={group} />}
            <ExitGroup group={group} />
          </>
        )}
      </LongPage>
    </Screen>
  );
}

const styles = StyleSheet.create({
  shared: { padding: spacing.md },
  content: {
    width: '100%',
    maxWidth: WIDEST,
    alignSelf: 'center',
    gap: spacing.lg,
    paddingHorizontal: layout.screenGutter,
    paddingBottom: spacing.lg,
  },
});
