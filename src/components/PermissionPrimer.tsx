import { LinearGradient } from 'expo-linear-gradient';
import { Fragment } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { useTranslation } from '../i18n';
import {
  primerIn,
  usePermissionPrimerStore,
  type PrimerRequest,
} from '../store/permissionPrimers';
import { useTheme } from '../theme/ThemeProvider';
import { palette, radius, shadows, spacing } from '../theme/tokens';
import { Icon } from './Icon';
import { Overlay } from './Overlay';
import { Pressable } from './Pressable';
import { useWindowsInTurn } from './useWindowsInTurn';

function Card({ request }: { request: PrimerRequest }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const icons = request.icons.filter((name) => name !== 'add');
  return (
    <View
      style={[styles.card, shadows.large, { backgroundColor: theme.surface }]}
    >
      <LinearGradient
        colors={palette.gradient}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        style={styles.header}
      >
        {icons.map((name, index) => (
          <Fragment key={name}>
            {index > 0 && (
              <Icon name="add" size={20} color="rgba(255,255,255,0.85)" />
            )}
            <View style={styles.disc}>
              <Icon name={name} size={30} color="#FFFFFF" />
            </View>
          </Fragment>
        ))}
      </LinearGradient>
      <ScrollView bounces={false} style={styles.scroll}>
        <Text style={[styles.message, { color: theme.textPrimary }]}>
          {request.message}
        </Text>
      </ScrollView>
      <View style={styles.actions}>
        <Pressable
          onPress={() => request.answer('notnow')}
          style={({ pressed }) => [styles.action, pressed && styles.pressed]}
        >
          <Text style={[styles.label, { color: theme.textSecondary }]}>
            {t('permissions', 'notNow')}
          </Text>
        </Pressable>
        <Pressable
          onPress={() => request.answer('continue')}
          style={({ pressed }) => [
            styles.action,
            { backgroundColor: pressed ? theme.brandPressed : theme.brand },
          ]}
        >
          <Text style={[styles.label, { color: theme.textInverse }]}>
            {request.continueLabel ?? t('common', 'continue')}
          </Text>
        </Pressable>
      </View>
    </View>
  );
}

/**
 * Shows the oldest of the waiting explanations. Mounted once, above all screens, and
 * with a call that stands above the lock.
 */
export function PermissionPrimerHost({ aboveLock = false }) {
  const current = usePermissionPrimerStore((state) =>
    primerIn(state, aboveLock),
  );
  return useWindowsInTurn(current).map(({ request, window }) => (
    <Overlay
      key={request.id}
      {...window}
      from="middle"
      label={request.message}
      dismissBeside={false}
      onDismiss={() => request.answer('notnow')}
    >
      <Card request={request} />
    </Overlay>
  ));
}

const styles = StyleSheet.create({
  card: {
    flexShrink: 1,
    width: '100%',
    maxWidth: 360,
    borderRadius: radius.xl,
    overflow: 'hidden',
  },
  header: {
    height: 128,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
  },
  disc: {
    width: 58,
    height: 58,
    borderRadius: 29,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.18)',
  },
  scroll: { flexGrow: 0, flexShrink: 1 },
  message: {
    fontSize: 15.5,
    lineHeight: 23,
    paddingHorizontal: spacing.xl,
    paddingTop: spacing.lg + 4,
  },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: spacing.xs,
    padding: spacing.lg,
  },
  action: {
    minHeight: 48,
    justifyContent: 'center',
    borderRadius: radius.pill,
    paddingHorizontal: spacing.lg + 4,
  },
  pressed: { opacity: 0.6 },
  label: { fontSize: 15, fontWeight: '700' },
});
