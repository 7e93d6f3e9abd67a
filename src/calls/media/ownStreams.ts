import { t } from '../../i18n';
import { rtc } from '../../platform/rtc';
import type { CameraFacing } from '../../platform/rtc.types';
import { withAppLockHeld } from '../../services/appLockHold';
import { ensureCallPermissions } from '../../services/permissions';

/** For every call: without them people hear their own echo, or the wind. */
const CALL_AUDIO_CONSTRAINTS = {
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
  // What phones call them.
  googEchoCancellation: true,
  googNoiseSuppression: true,
  googAutoGainControl: true,
  googHighpassFilter: true,
  googTypingNoiseDetection: true,
};

/** How large, and how many in a second. */
type Picture = Pick<MediaTrackConstraints, 'width' | 'height' | 'frameRate'>;

/** Why a call can't begin or go on, in words for the person. */
export class DeviceError extends Error {}

const wordsFor = (camera: boolean) =>
  t('call', camera ? 'needsCamera' : 'needsMicrophone');

type Wanted = {
  microphone: boolean;
  camera: CameraFacing | null;
  picture: Picture;
};

async function openDevices({ microphone, camera, picture }: Wanted) {
  if (!(await ensureCallPermissions(camera !== null)))
    throw new DeviceError(wordsFor(camera !== null));
  try {
    return await rtc.openDevices({
      audio: microphone && CALL_AUDIO_CONSTRAINTS,
      video: camera !== null && { facingMode: camera, ...picture },
    });
  } catch (cause) {
    throw new DeviceError(
      t('call', camera ? 'cameraFailed' : 'microphoneFailed'),
      { cause },
    );
  }
}

/** This person's microphone, camera and screen, for one call. */
export class OwnStreams {
  /** What the other phone gets, but for the screen. */
  devices: MediaStream | null = null;
  private screen: MediaStream | null = null;
  private isClosed = false;

  constructor(private readonly picture: Picture) {}

  async open(camera: CameraFacing | null): Promise<MediaStream> {
    const devices = await openDevices({
      microphone: true,
      camera,
      picture: this.picture,
    });
    // They may have hung up while the system still asked.
    if (this.isClosed) rtc.release(devices);
    this.devices = devices;
    return devices;
  }

  get camera(): MediaStreamTrack | null {
    return this.devices?.getVideoTracks()[0] ?? null;
  }

  async addCamera(facing: CameraFacing): Promise<MediaStreamTrack> {
    const opened = await openDevices({
      microphone: false,
      camera: facing,
      picture: this.picture,
    });
    const [track] = opened.getVideoTracks();
    if (this.isClosed || !track || !this.devices) {
      rtc.release(opened);
      throw new DeviceError(t('call', 'cameraFailed'));
    }
    this.devices.addTrack(track);
    return track;
  }

  async turnCamera(facing: CameraFacing): Promise<MediaStreamTrack | null> {
    const { camera, devices } = this;
    if (!camera || !devices) return null;
    const turned = await rtc.turnCamera(camera, facing);
    if (turned === camera) return camera;
    turned.enabled = camera.enabled;
    devices.removeTrack(camera);
    devices.addTrack(turned);
    if (this.isClosed) turned.stop();
    return turned;
  }

  setMuted(isMuted: boolean): void {
    for (const track of this.devices?.getAudioTracks() ?? [])
      track.enabled = !isMuted;
  }

  /** Null when the person has changed their mind. */
  async openScreen(onEnd: () => void): Promise<MediaStreamTrack | null> {
    const screen = await withAppLockHeld(rtc.openScreen).catch(() => null);
    const track = screen?.getVideoTracks()[0];
    if (!screen || !track || this.isClosed) {
      if (screen) rtc.release(screen);
      return null;
    }
    // The system has its own button for it.
    track.addEventListener('ended', onEnd);
    // Whoever was asked twice may have chosen twice.
    this.closeScreen();
    this.screen = screen;
    return track;
  }

  closeScreen(): void {
    if (this.screen) rtc.release(this.screen);
    this.screen = null;
  }

  close(): void {
    this.isClosed = true;
    this.closeScreen();
    if (this.devices) rtc.release(this.devices);
  }
}
