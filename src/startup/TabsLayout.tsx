import { useIsFocused } from 'expo-router';
import { TopTabs } from 'expo-router/js-top-tabs';
import { type ReactNode, use, useState } from 'react';
import { Dimensions } from 'react-native';

import { CanopyProvider, useCanopyInFront } from '../components/Canopy';
import { clipped } from '../components/clipped';
import { InsideTabBarContext } from '../components/Screen';
import { useSplitView } from '../components/splitView';
import { TabBar, type TabBarProps } from '../components/TabBar';
import { useTranslation } from '../i18n';
import { CoveredContext } from '../platform/coveredScreen';
import { PageName } from '../platform/PageName';
import { useTheme } from '../theme/ThemeProvider';
import { useHasSignedInPart } from './useSignedInPart';

type TabLayoutProps = { options: { title?: string }; children: ReactNode };

/** What a tab has opened doesn't lie over another, to which a notification leads. */
function Tab({ title, children }: { title?: string; children: ReactNode }) {
  const isCovered = use(CoveredContext);
  const isInFront = useIsFocused();
  return (
    <CoveredContext value={isCovered || !isInFront}>
      <PageName title={title} />
      {children}
    </CoveredContext>
  );
}

/** Home: the main screens side by side, to tap or to swipe. */
export function TabsLayout() {
  const theme = useTheme();
  const { t } = useTranslation();
  const { split } = useSplitView();
  const hasProgram = useHasSignedInPart();
  // Else all tabs are drawn a second time as soon as they have been measured.
  const [initialLayout] = useState(() => Dimensions.get('window'));
  useCanopyInFront(!split);
  return (
    <InsideTabBarContext.Provider value={true}>
      <CanopyProvider enabled={!split}>
        <TopTabs
          style={clipped}
          tabBarPosition="bottom"
          initialLayout={initialLayout}
          screenLayout={({ options, children }: TabLayoutProps) => (
            <Tab title={options.title}>{children}</Tab>
          )}
          tabBar={(props: TabBarProps) => <TabBar {...props} />}
          screenOptions={{
            lazy: true,
            // Before, it would ask for the program while the chats are drawn.
            lazyPreloadDistance: hasProgram ? 1 : 0,
            swipeEnabled: true,
            // A tap would lead past every tab between; a finger still moves them.
            animationEnabled: false,
            sceneStyle: { backgroundColor: theme.background },
          }}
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
