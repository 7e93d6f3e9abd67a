import { useIsFocused } from 'expo-router';
import { TopTabs } from 'expo-router/js-top-tabs';
import {
  type ReactNode,
  startTransition,
  use,
  useEffect,
  useState,
} from 'react';
import { Dimensions } from 'react-native';

import { CanopyProvider, useCanopyInFront } from '../components/Canopy';
import { clipped } from '../components/clipped';
import { InsideTabBarContext } from '../components/Screen';
import { useSplitView } from '../components/splitView';
import { TabBar, type TabBarProps } from '../components/TabBar';
import { useTranslation } from '../i18n';
import { CoveredContext } from '../platform/coveredScreen';
import { PageName } from '../platform/PageName';
import { RestsBeside } from '../platform/RestsBeside';
import { stillFor } from '../platform/stillness';
import { useTheme } from '../theme/ThemeProvider';
import { useHasSignedInPart } from './useSignedInPart';

type TabLayoutProps = {
  route: { key: string; name: string };
  navigation: { getState: () => { index: number; routes: { key: string }[] } };
  options: { title?: string };
  children: ReactNode;
};

function distanceOf({ route, navigation }: TabLayoutProps): number {
  const { index, routes } = navigation.getState();
  return Math.abs(routes.findIndex(({ key }) => key === route.key) - index);
}

/** By then, whoever has opened a tab sees all of it. */
const AT_REST_MS = 1_000;
const OTHER_TABS = 4;

/**
 * How far from the tab in front others are drawn already, since those open in half
 * the time: one step further at each rest, and none while a tab that was just opened
 * draws itself.
 */
function useTabsAhead() {
  const [ahead, setAhead] = useState({ from: '', distance: 0 });
  const aheadOf = (tab: string) => (tab === ahead.from ? ahead.distance : 0);
  const restOn = (tab: string) =>
    ahead.distance < OTHER_TABS
      ? () => setAhead({ from: tab, distance: aheadOf(tab) + 1 })
      : undefined;
  return { aheadOf, restOn };
}

type TabProps = {
  title?: string;
  distance: number;
  /** Runs once the tab has been in front for a moment. */
  onRest?: () => void;
  children: ReactNode;
};

/** What a tab has opened doesn't lie over another, to which a notification leads. */
function Tab({ title, distance, onRest, children }: TabProps) {
  const isCovered = use(CoveredContext);
  const isInFront = useIsFocused();
  // Without the program others would ask for it while the chats are drawn.
  const hasProgram = useHasSignedInPart();
  useEffect(() => {
    if (!isInFront || !onRest || !hasProgram) return;
    const look = () => {
      // A list that is being moved would show gaps.
      const left = AT_REST_MS - stillFor();
      if (left > 0) timer = setTimeout(look, left);
      else startTransition(onRest);
    };
    let timer = setTimeout(look, AT_REST_MS);
    return () => clearTimeout(timer);
  }, [isInFront, onRest, hasProgram]);
  return (
    <CoveredContext value={isCovered || !isInFront}>
      <PageName title={title} />
      <RestsBeside distance={distance} isCovered={isCovered}>
        {children}
      </RestsBeside>
    </CoveredContext>
  );
}

/** Home: the main screens side by side, to tap or to swipe. */
export function TabsLayout() {
  const theme = useTheme();
  const { t } = useTranslation();
  const { split } = useSplitView();
  // Else all tabs are drawn a second time as soon as they have been measured.
  const [initialLayout] = useState(() => Dimensions.get('window'));
  const { aheadOf, restOn } = useTabsAhead();
  useCanopyInFront(!split);
  return (
    <InsideTabBarContext.Provider value={true}>
      <CanopyProvider enabled={!split}>
        <TopTabs
          style={clipped}
          tabBarPosition="bottom"
          initialLayout={initialLayout}
          screenLayout={(tab: TabLayoutProps) => (
            <Tab
              title={tab.options.title}
              distance={distanceOf(tab)}
              onRest={restOn(tab.route.name)}
            >
              {tab.children}
            </Tab>
          )}
          tabBar={(props: TabBarProps) => <TabBar {...props} />}
          screenOptions={({ route }: Pick<TabLayoutProps, 'route'>) => ({
            lazy: true,
            lazyPreloadDistance: aheadOf(route.name),
            swipeEnabled: true,
            // A tap would lead past every tab between; a finger still moves them.
            animationEnabled: false,
            sceneStyle: { backgroundColor: theme.background },
          })}
        >
          <TopTabs.Screen
            name="chats"
            options={{ title: t('tabs', 'chats') }}
          />
          <TopTabs.Screen
            name="updates"
            options={{ title: t('tabs', 'updates') }}
          />
          <TopTabs.Screen name="todo" options={{ title: t('tabs', 'todo') }} />
          <TopTabs.Screen
            name="calls"
            options={{ title: t('tabs', 'calls') }}
          />
          <TopTabs.Screen
            name="settings"
            options={{ title: t('tabs', 'settings') }}
          />
        </TopTabs>
      </CanopyProvider>
    </InsideTabBarContext.Provider>
  );
}
