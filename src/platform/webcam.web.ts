const style = `
  dialog.camera { border: 0; padding: 0; margin: 0; width: 100vw; height: 100vh;
    max-width: none; max-height: none; background: #000; overflow: hidden }
  dialog.camera video { width: 100%; height: 100%; object-fit: contain;
    transform: scaleX(-1) }
  dialog.camera button { position: absolute; cursor: pointer; border: 0;
    color: #fff; background: rgb(255 255 255 / .18); border-radius: 50% }
  dialog.camera .shutter { width: 72px; height: 72px; bottom: 32px;
    left: calc(50% - 36px); background: #fff; box-shadow: 0 0 0 5px #0006,
    0 0 0 8px #fff }
  dialog.camera .leave { width: 48px; height: 48px; top: 16px; left: 16px;
    font: 24px/1 system-ui, sans-serif }
`;

/** As if the person had left it. */
export let closeCamera = (): void => undefined;

/** The phone's camera window: what it sees, and a button to keep it. */
export async function takePhoto(): Promise<Blob | null> {
  const stream = await navigator.mediaDevices.getUserMedia({
    video: { width: { ideal: 1920 } },
  });
  const dialog = document.createElement('dialog');
  dialog.className = 'camera';
  const video = document.createElement('video');
  video.srcObject = stream;
  video.muted = true;
  video.playsInline = true;
  const button = (name: string, label: string, text = '') => {
    const element = document.createElement('button');
    element.className = name;
    element.ariaLabel = label;
    element.textContent = text;
    return element;
  };
  const shutter = button('shutter', 'Take photo');
  const leave = button('leave', 'Cancel', '×');
  const sheet = document.createElement('style');
  sheet.textContent = style;
  dialog.append(sheet, video, shutter, leave);
  document.body.append(dialog);

  try {
    const taken = new Promise<boolean>((resolve) => {
      shutter.onclick = () => resolve(true);
      closeCamera = () => resolve(false);
      leave.onclick = closeCamera;
      dialog.oncancel = closeCamera;
    });
    dialog.showModal();
    await video.play();
    return (await taken) ? await pictureOf(video) : null;
  } finally {
    for (const track of stream.getTracks()) track.stop();
    dialog.remove();
  }
}

function pictureOf(video: HTMLVideoElement): Promise<Blob> {
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
  canvas.getContext('2d')?.drawImage(video, 0, 0);
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
}
