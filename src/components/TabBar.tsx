import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useTranslation } from '../i18n';
import { haptics } from '../platform/haptics';
import { useAccountSlotsStore } from '../services/accountSlots';
import { useUnreadBadgeStore } from '../store/unreadBadgeStore';
import type { IconName } from '../theme/iconName';
import { tint } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { layout, letterSpacing, shadows } from '../theme/tokens';
import { Badge } from './Badge';
import { Icon } from './Icon';
import { Pressable } from './Pressable';
import { UpdatesIcon } from './UpdatesIcon';
import { useTabHighlight } from './useTabHighlight';

const CHATS: [atRest: IconName, focused: IconName] = [
  'chatbubble-ellipses-outline',
  'chatbubble-ellipses',
];

const icons: Record<string, [atRest: IconName, focused: IconName]> = {
  chats: CHATS,
  todo: ['checkbox-outline', 'checkbox'],
  calls: ['call-outline', 'call'],
  settings: ['settings-outline', 'settings'],
};

function useBadgeCount(route: string): number {
  const unreadChats = useUnreadBadgeStore((state) => state.unreadChats);
  const missedCalls = useUnreadBadgeStore((state) => state.missedCalls);
  const otherAlerts = useAccountSlotsStore((state) => state.otherAlerts);
  if (route === 'chats') return unreadChats;
  if (route === 'calls') return missedCalls;
  return route === 'settings' ? otherAlerts : 0;
}

type ItemProps = {
  route: string;
  label: string;
  isFocused: boolean;
  onPress: () => void;
};

function TabItem({ route, label, isFocused, onPress }: ItemProps) {
  const theme = useTheme();
  const { t } = useTranslation();
  const count = useBadgeCount(route);
  const color = isFocused ? theme.brand : theme.textSecondary;

  const highlight = useTabHighlight(isFocused);
  const [atRest, focused] = icons[route] ?? CHATS;
  return (
    <Pressable
      role="tab"
      aria-selected={isFocused}
      aria-label={
        route === 'chats' && count > 0
          ? t('sheets', 'unreadCount', { label, count })
          : label
      }
      onPress={() => {
        haptics.selection();
        onPress();
      }}
      style={styles.item}
    >
      <View aria-hidden style={styles.iconArea}>
        <highlight.View
          style={[
            StyleSheet.absoluteFill,
            styles.pill,
            { backgroundColor: tint(theme.brand, 0.12) },
            highlight.pill,
          ]}
        />
        <highlight.View style={highlight.raised}>
          {route === 'updates' ? (
            <UpdatesIcon color={color} open={isFocused} />
          ) : (
            <Icon name={isFocused ? focused : atRest} size={23} color={color} />
          )}
        </highlight.View>
        {count > 0 && (
          <Badge
            value={count}
            style={[styles.badge, { borderColor: theme.surface }]}
          />
        )}
      </View>
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={1.3}
        style={[styles.label, { color, fontWeight: isFocused ? '800' : '600' }]}
      >
        {label}
      </Text>
    </Pressable>
  );
}

/** What it uses of the navigator, whose own type for this is `any`. */
export type TabBarProps = {
  state: {
    index: number;
    routes: { key: string; name: string; params?: object }[];
  };
  descriptors: Record<string, { options: { title?: string } }>;
  navigation: {
    emit: (event: {
      type: 'tabPress';
      target: string;
      canPreventDefault: true;
    }) => { defaultPrevented: boolean };
    navigate: (name: string, params?: object) => void;
  };
};

/** The main screens, at the bottom of each of them. */
export function TabBar({ state, descriptors, navigation }: TabBarProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  return (
    <View
      style={[
        styles.bar,
        shadows.small,
        {
          paddingBottom: insets.bottom,
          backgroundColor: theme.surface,
          borderTopColor: theme.border,
        },
      ]}
    >
      <View role="tablist" style={styles.items}>
        {state.routes.map((route, index) => {
          const isFocused = index === state.index;
          return (
            <TabItem
              key={route.key}
              route={route.name}
              label={descriptors[route.key]?.options.title ?? route.name}
              isFocused={isFocused}
              onPress={() => {
                const { defaultPrevented } = navigation.emit({
                  type: 'tabPress',
                  target: route.key,
                  canPreventDefault: true,
                });
                if (!isFocused && !defaultPrevented)
                  navigation.navigate(route.name, route.params);
              }}
            />
          );
        })}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { borderTopWidth: StyleSheet.hairlineWidth },
  items: {
    width: '100%',
    maxWidth: layout.contentMaxWidth,
    alignSelf: 'center',
    flexDirection: 'row',
  },
  item: {
    flex: 1,
    minHeight: 60,
    paddingTop: 6,
    paddingBottom: 4,
    alignItems: 'center',
    gap: 2,
  },
  iconArea: {
    width: 62,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pill: { borderRadius: 15 },
  badge: { position: 'absolute', top: -5, end: 6, borderWidth: 2 },
  label: { fontSize: 11, letterSpacing: letterSpacing(0.2) },
});
