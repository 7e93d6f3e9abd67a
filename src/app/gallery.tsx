import { Redirect, useLocalSearchParams } from 'expo-router';
import { lazy, Suspense } from 'react';

// Development builds only: a released one doesn't even contain it.
const Gallery = __DEV__
  ? lazy(async () => {
      const { Gallery } = await import('../components/gallery/Gallery');
      return { default: Gallery };
    })
  : null;

export default function GalleryRoute() {
  const { page } = useLocalSearchParams<{ page?: string }>();
  if (!Gallery) return <Redirect href="/" />;
  return (
    <Suspense>
      <Gallery page={page} />
    </Suspense>
  );
}
