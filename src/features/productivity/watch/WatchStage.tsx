import { useEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Button } from '../../../components/Button';
import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { playerAddress } from '../../../messages/videoService';
import { ForeignFrame } from '../../../platform/foreignFrame';
import { palette, spacing, typography } from '../../../theme/tokens';
import type { WatchSession } from './watchSession';

/** A slow network takes as long. */
const GIVE_UP_MS = 15_000;

/** The video, or how to begin one. */
export function WatchStage({ session }: { session: WatchSession }) {
  const { t } = useTranslation();
  const { videoId } = useSyncExternalStore(session.onChange, session.state);
  const [tries, setTries] = useState(0);
  if (videoId !== null)
    return (
      <Player
        key={`${videoId} ${tries}`}
        videoId={videoId}
        session={session}
        onRetry={() => setTries(tries + 1)}
      />
    );
  return (
    <View style={styles.middle}>
      <Icon name="film-outline" size={40} color={palette.neutral400} />
      <Text style={styles.text}>{t('watch', 'emptyText')}</Text>
    </View>
  );
}

type PlayerProps = {
  videoId: string;
  session: WatchSession;
  onRetry: () => void;
};

function Player({ videoId, session, onRetry }: PlayerProps) {
  const { t, language } = useTranslation();
  const { isReady } = useSyncExternalStore(session.onChange, session.state);
  const [isLate, setIsLate] = useState(false);
  // Another address would load the video anew.
  const [firstLanguage] = useState(language);
  useEffect(() => {
    if (isReady) return;
    const timer = setTimeout(() => setIsLate(true), GIVE_UP_MS);
    return () => clearTimeout(timer);
  }, [isReady]);

  if (isLate && !isReady)
    return (
      <View style={styles.middle}>
        <Text style={styles.text}>{t('viewer', 'openFailed')}</Text>
        <Button size="sm" label={t('common', 'retry')} onPress={onRetry} />
      </View>
    );
  return (
    <ForeignFrame
      address={(embedder) =>
        playerAddress(videoId, { language: firstLanguage, embedder })
      }
      label={t('preview', 'video')}
      onLoad={session.openPlayer}
      onMessage={session.hearPlayer}
    />
  );
}

const styles = StyleSheet.create({
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.xl,
  },
  text: {
    maxWidth: 300,
    color: palette.neutral300,
    fontSize: typography.sizeSm,
    textAlign: 'center',
  },
});
