import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { Avatar } from '../Avatar';
import { AvatarStage } from '../AvatarStage';
import { BrandMark, ComposeMark } from '../brand/BrandMark';
import { BRAND_COMPOSE_TILE } from '../brand/shapes';
import { Wordmark } from '../brand/Wordmark';
import { Button } from '../Button';
import { CanopyProvider, TabCanopy, TabSheet } from '../Canopy';
import { CanopyButton } from '../CanopyButton';
import { CanopySearch } from '../CanopySearch';
import { Card } from '../Card';
import { EmptyChatPane } from '../EmptyChatPane';
import { Banner } from '../OfflineBanner';
import { QRCodeView } from '../QRCodeView';
import { StateView } from '../StateView';
import { TabBar } from '../TabBar';
import { Wrap } from './Controls';

export function Brand() {
  const theme = useTheme();
  return (
    <Card style={styles.card}>
      <View style={styles.light}>
        <Wordmark height={46} />
        <BrandMark size={72} />
      </View>
      <View style={[styles.light, { backgroundColor: theme.bubbleOutgoing }]}>
        <Wordmark height={46} onDark />
        <BrandMark size={72} onDark />
      </View>
      <Wrap>
        <View style={styles.tile}>
          <ComposeMark size={30} />
        </View>
        <QRCodeView value="ovuwendral://u/amal.k" size={200} />
      </Wrap>
    </Card>
  );
}

const names = [
  'Amal Khoury',
  'Omar',
  'Lena Schmidt',
  'Yuki',
  'Ana de Souza',
  'ليلى حداد',
  'Book club',
  'Noor',
];

export function People() {
  return (
    <Card style={styles.card}>
      <Wrap>
        {names.map((name, index) => (
          <Avatar key={name} name={name} isOnline={index % 3 === 0} />
        ))}
        <Avatar name="Amal Khoury" size={28} isOnline />
        <Avatar name="Amal Khoury" size={72} rounded={false} />
        <Avatar size={40} />
      </Wrap>
      <View style={styles.stage}>
        <AvatarStage size={104}>
          <Avatar name="Amal Khoury" size={104} />
        </AvatarStage>
      </View>
    </Card>
  );
}

const tabs = ['chats', 'updates', 'todo', 'calls', 'settings'];

export function Headers() {
  const [index, setIndex] = useState(0);
  const buttons = (
    <>
      <CanopyButton icon="qr-code-outline" label="Scan" onPress={() => {}} />
      <CanopyButton badge icon="globe-outline" label="Web" onPress={() => {}} />
    </>
  );
  return (
    <View style={styles.headers}>
      {[true, false].map((enabled) => (
        <Card key={String(enabled)} style={styles.header}>
          <CanopyProvider enabled={enabled}>
            <TabCanopy logo title="Chats" right={buttons}>
              <CanopySearch placeholder="Search conversations" />
            </TabCanopy>
            <TabSheet />
          </CanopyProvider>
        </Card>
      ))}
      <Card style={styles.header}>
        <CanopyProvider enabled>
          <TabCanopy title="To-Do" subtitle="3 open" />
          <TabSheet />
        </CanopyProvider>
      </Card>
      <Card>
        <TabBar
          state={{
            index,
            routes: tabs.map((name) => ({ key: name, name })),
          }}
          descriptors={{}}
          navigation={{
            emit: () => ({ defaultPrevented: false }),
            navigate: (name) => setIndex(tabs.indexOf(name)),
          }}
        />
      </Card>
    </View>
  );
}

export function States() {
  const theme = useTheme();
  return (
    <View style={styles.headers}>
      <Card>
        <Banner
          icon="cloud-offline-outline"
          color={theme.danger}
          text="No signal: messages send by themselves when it's back"
        />
        <StateView
          icon="chatbubbles-outline"
          title="No conversations yet"
          message="Search the Directory and start a private chat with anyone."
          action={<Button label="Find people" />}
        />
      </Card>
      <Card>
        <StateView loading title="Loading conversations" />
      </Card>
      <Card style={styles.pane}>
        <EmptyChatPane />
      </Card>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { padding: spacing.lg, gap: spacing.lg },
  light: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: spacing.xl,
    padding: spacing.lg,
    borderRadius: 14,
    backgroundColor: '#FFFFFF',
  },
  tile: {
    width: 56,
    height: 56,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: BRAND_COMPOSE_TILE,
  },
  stage: { alignItems: 'center', paddingVertical: spacing.xl },
  headers: { gap: spacing.lg },
  header: { minHeight: 190 },
  pane: { height: 460 },
});
