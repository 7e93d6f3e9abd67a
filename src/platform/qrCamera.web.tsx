import { useEffect, useEffectEvent, useRef } from 'react';

import { permissions } from './permissions';
import type { CameraAccess, QrCamera } from './qrCamera.types';
import type { QrAnswer, QrOrder } from './qrWorker';

const BACK_CAMERA = {
  video: { facingMode: 'environment', width: { ideal: 1280 } },
};
/** Between two looks: a code is read as soon as it is in sight, for less power. */
const PAUSE_MS = 100;

const openCamera = () => navigator.mediaDevices.getUserMedia(BACK_CAMERA);
const close = (stream: MediaStream) =>
  stream.getTracks().forEach((track) => track.stop());

async function readAccess(): Promise<CameraAccess> {
  // Pages without a secure address have no devices at all.
  if (!navigator.mediaDevices) return 'none';
  const { granted, canAskAgain } = await permissions.readAsync('camera');
  if (granted) return 'granted';
  if (!canAskAgain) return 'none';
  // Takes a browser a second, and only matters before it has to ask.
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.some(({ kind }) => kind === 'videoinput') ? 'askable' : 'none';
}

/** Reads one picture after another, beside the page. */
function startReader() {
  const worker = new Worker(new URL('./qrWorker', window.location.href));
  return {
    read: (order: QrOrder) =>
      new Promise<QrAnswer>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<QrAnswer>) => resolve(data);
        worker.onerror = ({ message }) => reject(new Error(message));
        worker.postMessage(order, [order.image]);
      }),
    end: () => worker.terminate(),
  };
}

/** Measured on a slow phone: a frame costs the page 5 ms, a picture 300. */
const frameOf = async (video: HTMLVideoElement) =>
  'VideoFrame' in window ? new VideoFrame(video) : createImageBitmap(video);

/** Until the returned function is called. */
function watch(
  video: HTMLVideoElement,
  onRead: (text: string) => void,
  onFailure: () => void,
): () => void {
  const reader = startReader();
  let isOver = false;
  async function look() {
    const stream = await openCamera();
    video.srcObject = stream;
    // People aim better in a mirror where the camera looks at them.
    const { facingMode } = stream.getVideoTracks()[0]?.getSettings() ?? {};
    if (facingMode !== 'environment') video.style.transform = 'scaleX(-1)';
    try {
      if (!isOver) await video.play();
      while (!isOver) {
        const image = await frameOf(video);
        const text = await reader.read({ image, isPhoto: false });
        if (text !== null && !isOver) onRead(text);
        await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
      }
    } finally {
      close(stream);
    }
  }
  look().catch((error: unknown) => {
    if (isOver) return;
    console.warn('[qr] The camera stopped:', error);
    onFailure();
  });
  return () => {
    isOver = true;
    reader.end();
    if (video.srcObject instanceof MediaStream) close(video.srcObject);
  };
}

export const qrCamera: QrCamera = {
  readAccessAsync: readAccess,
  // A browser asks when the camera is opened.
  requestAccessAsync: () =>
    openCamera().then(
      (stream) => {
        close(stream);
        return 'granted';
      },
      () => 'none',
    ),
  View: function Camera({ onRead, onFailure }) {
    const video = useRef<HTMLVideoElement>(null);
    const read = useEffectEvent(onRead);
    const fail = useEffectEvent(onFailure);
    useEffect(
      () => (video.current ? watch(video.current, read, fail) : undefined),
      [],
    );
    return (
      <video
        ref={video}
        muted
        playsInline
        style={{
          position: 'absolute',
          inset: 0,
          width: '100%',
          height: '100%',
          objectFit: 'cover',
        }}
      />
    );
  },
  async readPictureAsync(uri) {
    const picture = await (await fetch(uri)).blob();
    const reader = startReader();
    try {
      const image = await createImageBitmap(picture);
      return await reader.read({ image, isPhoto: true });
    } finally {
      reader.end();
    }
  },
};
