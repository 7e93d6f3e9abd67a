import { Redirect, useLocalSearchParams } from 'expo-router';
import { lazy, Suspense } from 'react';

// Development builds only: a released one doesn't even contain them.
const Gallery = __DEV__
  ? lazy(async () => {
      const { Gallery } = await import('../components/gallery/Gallery');
      return { default: Gallery };
    })
  : null;
const MessagesGallery = __DEV__
  ? lazy(async () => {
      const { MessagesGallery } =
        await import('../features/chat/gallery/MessagesGallery');
      return { default: MessagesGallery };
    })
  : null;

/** Controls, or with `?messages=talk` the messages of a chat. */
export default function GalleryRoute() {
  const { page, messages } = useLocalSearchParams<{
    page?: string;
    messages?: string;
  }>();
  if (!Gallery || !MessagesGallery) return <Redirect href="/" />;
  return (
    <Suspense>
      {messages ? <MessagesGallery page={messages} /> : <Gallery page={page} />}
    </Suspense>
  );
}
