/*
 * Builds the answers of a phone's native modules, mostly fixed values, with package, version and
 * icon read from app.json. A call to device first puts a photo into the gallery folder, then
 * returns a table from module name to constants, functions and classes. Clipboard text and loaded
 * fonts live in that call's closure, so two devices share neither. Native objects come from the
 * make that is passed in, as reload and the clock do. A separate camera saves its photo and then
 * calls end instead of answering.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { copyFileSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { root } from '../../../scripts/steps.mjs';
import type { Native } from '../runtime';
import type { Answers } from './answers';

/**
 * Read once, on import, so a missing or broken app.json fails before any device is made.
 */
const { expo: manifest } = JSON.parse(
  readFileSync(join(root, 'app.json'), 'utf8'),
);

/**
 * The application's own icon serves as the picture, so its address leads to a file that can really
 * be read.
 */
const picture = {
  uri: pathToFileURL(join(root, manifest.icon)).href,
  type: 'image',
  width: 1024,
  height: 1024,
  fileSize: 50_000,
  mimeType: 'image/png',
};
const libraryVideo = {
  id: '1',
  uri: 'file:///storage/emulated/0/DCIM/Camera/VID_1.mp4',
  filename: 'VID_1.mp4',
  mediaType: 'video',
  width: 1080,
  height: 1920,
  duration: 8.4,
};
/** In the phone's gallery, whose addresses are paths as they stand. */
function libraryPhoto(gallery: string) {
  // The space, the # and the bare % are the point: the address below is put together without
  // escaping, so pathOf in files.ts would refuse it. Code has to escape it before it opens the
  // photo as a file.
  const filename = 'عيد #1, 100%.png';
  mkdirSync(gallery, { recursive: true });
  copyFileSync(join(root, manifest.icon), join(gallery, filename));
  // What isn't replaced here, such as width and height, is taken over from the video.
  return {
    ...libraryVideo,
    id: '61',
    uri: `file://${join(gallery, filename)}`,
    filename,
    mediaType: 'photo',
  };
}
const document = {
  uri: 'content://documents/1',
  name: 'Report.pdf',
  mimeType: 'application/pdf',
  size: 120_000_000,
};
/**
 * Library and camera share this answer, so a caller gets the same single picture from either.
 */
const picked = async () => ({ canceled: false, assets: [picture] });

/** Nobody is there any more to get the photo. */
export const lonelyCamera = (cache: string, end: () => void): Answers => ({
  functions: {
    // The folder is made without the recursive option, so a second launch with the same cache
    // throws. The photo is copied before end is called, because whatever starts afterwards has to
    // find it there. No asset is returned.
    launchCamera() {
      const folder = join(cache, 'ImagePicker');
      mkdirSync(folder);
      copyFileSync(join(root, manifest.icon), join(folder, '1.jpg'));
      end();
    },
  },
});

/** Android 14 calls it refused, and the package allowed. */
const someOnly = () => ({
  status: 'granted',
  granted: true,
  canAskAgain: true,
  expires: 'never',
  accessPrivileges: 'limited',
});

/**
 * Where a video player keeps the address it was constructed with.
 */
type Source = { uri: string };

/**
 * Turns a name such as SHA-256 into sha256, the way Node spells it, and answers in hexadecimal.
 * Only the first hyphen is removed.
 */
const digest = (algorithm: string, text: string) =>
  createHash(algorithm.replace('-', '').toLowerCase())
    .update(text)
    .digest('hex');

const yes = () => true;
/** What isn't named here it answers with no. */
const phoneForCalls = {
  setCallAudio: yes,
  setCallScreenAwake: yes,
  startIncomingRing: yes,
  startRingback: yes,
  showIncomingCallNotification: yes,
  waitToRing: yes,
  isOwnLink: yes,
  canUseFullScreenIntent: yes,
  openFullScreenIntentSettings: yes,
  isIgnoringBatteryOptimizations: yes,
  requestIgnoreBatteryOptimizations: yes,
  isPipSupported: yes,
  enterPip: yes,
};

/** A phone that is set up, in English, whose owner allows and picks everything. */
export function device(
  make: (name: string) => Native,
  gallery: string,
  elapsedRealtime: () => number,
  reload: () => void,
  allowsSomePhotos: boolean,
) {
  // Runs on every call, even if the gallery is never asked for, and replaces an earlier copy of
  // the photo.
  const photo = libraryPhoto(gallery);
  let copied = '';
  const fonts: string[] = [];
  return {
    ExponentConstants: {
      constants: {
        executionEnvironment: 'bare',
        statusBarHeight: 24,
        manifest: { ...manifest, extra: { eas: { projectId: 'test' } } },
      },
    },
    ExpoApplication: {
      constants: {
        applicationId: manifest.android.package,
        nativeApplicationVersion: manifest.version,
        nativeBuildVersion: '1',
      },
    },
    ExpoDevice: { constants: { deviceName: 'Pixel 8', modelName: 'Pixel 8' } },
    ExpoUpdates: {
      constants: {
        isEnabled: false,
        isEmbeddedLaunch: true,
        initialContext: { isUpdateAvailable: false, isUpdatePending: false },
      },
      functions: { checkForUpdate: () => ({ isAvailable: false }), reload },
    },
    ExpoLocalization: {
      functions: {
        getLocales: () => [{ languageCode: 'en', regionCode: 'LB' }],
        getCalendars: () => [
          { timeZone: 'Asia/Beirut', uses24hourClock: true },
        ],
      },
    },
    ExpoCrypto: {
      functions: {
        randomUUID: () => randomUUID(),
        // Fills the array it was given, which is where the caller looks for the bytes.
        getRandomValues: (bytes: Uint8Array) =>
          bytes.set(randomBytes(bytes.length)),
        digestString: digest,
        // Writes the 32 bytes of a SHA-256 into output, which needs room for them, or set throws.
        digest: (_: string, output: Uint8Array, data: Uint8Array) =>
          output.set(createHash('sha256').update(data).digest()),
      },
    },
    ExpoFontLoader: {
      functions: {
        // Names appear here once load has pushed them; loading a name twice lists it twice.
        getLoadedFonts: () => fonts,
        load: (name: string) => void fonts.push(name),
      },
    },
    ExpoAsset: { functions: { download: (uri: string) => uri } },
    ExpoLinking: { functions: { getLinkingURL: () => null } },
    ExpoClipboard: {
      functions: {
        getString: () => copied,
        // Replaces what the next getString returns.
        setString(text: string) {
          copied = text;
          return true;
        },
      },
    },
    ExpoLocalAuthentication: {
      functions: {
        getEnrolledLevel: () => 2,
        authenticate: () => ({ success: true }),
      },
    },
    ExpoContactsNext: {
      classes: {
        Contact: {
          functions: {
            getAllDetails: () => [
              { fullName: 'Omar', phones: [{ number: '+961 70 1' }] },
            ],
          },
        },
      },
    },
    ExpoDocumentPicker: {
      functions: {
        getDocument: () => ({ canceled: false, assets: [document] }),
      },
    },
    ExpoMediaLibrary: {
      constants: {
        MediaType: { photo: 'photo', video: 'video' },
        SortBy: { default: 'default' },
      },
      functions: {
        ...(allowsSomePhotos && { getPermissions: someOnly }),
        // The count agrees with totalCount in getAssets.
        getAlbums: () => [{ id: '7', title: 'Camera', assetCount: 61 }],
        // Two pages of one asset each. Without a cursor comes the video, with hasNextPage true and
        // the cursor 60; asked again with after set to 60, it gives the photo and hasNextPage
        // false. Any cursor that isn't empty leads to the last page, so a loop over the pages ends
        // after two calls.
        getAssets: ({ after }: { after?: string }) => ({
          assets: [after ? photo : libraryVideo],
          endCursor: '60',
          hasNextPage: !after,
          totalCount: 61,
        }),
      },
    },
    ExponentImagePicker: {
      functions: { launchImageLibrary: picked, launchCamera: picked },
    },
    ExpoCamera: {
      functions: {
        scanFromURLAsync: () => [{ data: 'https://wendral.app/u/omar' }],
      },
    },
    ExpoImageManipulator: {
      functions: { manipulate: make('ExpoImageManipulator.Context') },
      classes: {
        Context: {
          functions: {
            // Crop and resize hand back the same context, so calls can be chained up to render.
            // Nothing is calculated.
            crop: (self: object) => self,
            resize: (self: object) => self,
            render: make('ExpoImageManipulator.Image'),
          },
        },
        Image: {
          properties: {
            // Always the picture's 1024, whatever crop or resize was asked for before.
            width: () => picture.width,
            height: () => picture.height,
          },
          functions: { save: () => picture },
        },
      },
    },
    OvuMedia: {
      functions: {
        readPhoto: () => ({ width: 4000, height: 3000, orientation: 6 }),
        paintPhoto: (_uri: string, { turn }: { turn: number[] }) =>
          `file:///painted-${turn.join('')}.jpg`,
        saveJpeg: () => 'file:///saved.jpg',
        // The length follows from the bounds: from 2000 to 5000 gives 3000. No video is read or
        // written.
        cutVideo: (_uri: string, startMs: number, endMs: number) => ({
          uri: 'file:///cut.mp4',
          durationMs: endMs - startMs,
          byteSize: 1,
        }),
      },
    },
    OvuCall: { functions: { ...phoneForCalls, elapsedRealtime } },
    OvuNfc: { functions: { isSupported: yes, isEnabled: yes } },
    ExpoVideo: {
      classes: {
        VideoPlayer: {
          // Kept on the object because generateThumbnails gets only that object and has to know
          // the address.
          construct(self: Source, { uri }: Source) {
            self.uri = uri;
          },
          functions: {
            generateThumbnails({ uri }: Source) {
              // Its reader gets what stands behind "file://" as a path.
              if (uri.includes('%20')) throw new Error(`No file at ${uri}`);
              // Called at once, since one finished thumbnail is needed in the list; render and
              // manipulate above are given the function itself instead.
              return [make('ExpoVideo.VideoThumbnail')()];
            },
          },
        },
      },
    },
  } satisfies Record<string, Answers>;
}
