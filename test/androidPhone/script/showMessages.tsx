import { NavigationContainer } from 'expo-router/react-navigation';
import { lazy, Suspense } from 'react';
import { AppRegistry } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

const GALLERY = 'MessagesGallery';
/** Beside the application's own screens. */
const ROOT = 21;

const Messages = lazy(async () => {
  const { MessagesGallery } =
    await import('../../../src/features/chat/gallery/MessagesGallery');
  return { default: MessagesGallery };
});

const Shown = ({ page }: { page: string }) => (
  <GestureHandlerRootView>
    <NavigationContainer>
      <Suspense>
        <Messages page={page} />
      </Suspense>
    </NavigationContainer>
  </GestureHandlerRootView>
);
AppRegistry.registerComponent(GALLERY, () => Shown);

/** Draws every kind of message of one page, which no released application contains. */
export const showMessages = (page: string): void =>
  AppRegistry.runApplication(GALLERY, {
    rootTag: ROOT,
    initialProps: { page },
  });
