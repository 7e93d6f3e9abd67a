/** Resolves when the event comes, fails when the video turns out unreadable. */
function next(video: HTMLVideoElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error(video.error?.message ?? 'Not a video'));
    // It says so once, and nothing else comes after that.
    if (video.error) fail();
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', fail, { once: true });
  });
}

/** With its size and length known; nothing plays, and no more than needed is read. */
export async function openVideo(address: string): Promise<HTMLVideoElement> {
  const video = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.preload = 'metadata';
  const isKnown = next(video, 'loadedmetadata');
  video.src = address;
  await isKnown;
  return video;
}

export async function showMoment(
  video: HTMLVideoElement,
  seconds: number,
): Promise<void> {
  const isThere = next(video, 'seeked');
  video.currentTime = Math.min(seconds, video.duration);
  await isThere;
}

/** Lets go of the file, which an open video would keep. */
export function closeVideo(video: HTMLVideoElement): void {
  video.removeAttribute('src');
  video.load();
}
