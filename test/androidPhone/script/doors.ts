// Compiled into the application's script, so that each call runs as on a phone.
import { appState } from '../../../src/platform/appState';
import { onBackButton } from '../../../src/platform/backButton';
import { backendAddress } from '../../../src/platform/backendAddress';
import { buildInfo } from '../../../src/platform/buildInfo';
import { callDevice } from '../../../src/platform/callDevice';
import { clipboard } from '../../../src/platform/clipboard';
import { addressBook } from '../../../src/platform/contacts';
import { dateDialog } from '../../../src/platform/dateDialog';
import { deviceAuth } from '../../../src/platform/deviceAuth';
import { digest } from '../../../src/platform/digest';
import { documentPicker } from '../../../src/platform/documentPicker';
import { files } from '../../../src/platform/files';
import { fonts } from '../../../src/platform/fonts';
import { ForeignFrame } from '../../../src/platform/foreignFrame';
import { handOver } from '../../../src/platform/handOver';
import { haptics } from '../../../src/platform/haptics';
import { registerHeadlessTask } from '../../../src/platform/headlessTask';
import { imageEditor } from '../../../src/platform/imageEditor';
import { imagePicker } from '../../../src/platform/imagePicker';
import { keyValueStore } from '../../../src/platform/keyValueStore';
import { layoutDirection } from '../../../src/platform/layoutDirection';
import { keepAwake } from '../../../src/platform/keepAwake';
import { links } from '../../../src/platform/links';
import { locale } from '../../../src/platform/locale';
import { systemNavigationBar } from '../../../src/platform/navigationBar';
import { fetchPicture } from '../../../src/platform/networkPicture';
import { networkState } from '../../../src/platform/networkState';
import { nfc } from '../../../src/platform/nfc';
import { notifications } from '../../../src/platform/notifications';
import { openingLink } from '../../../src/platform/openingLink';
import { orientation } from '../../../src/platform/orientation';
import { periodicTask } from '../../../src/platform/periodicTask';
import { permissions } from '../../../src/platform/permissions';
import { phoneSound } from '../../../src/platform/phoneSound';
import { photoLibrary } from '../../../src/platform/photoLibrary';
import { photoPainter } from '../../../src/platform/photoPainter';
import { pictureCache } from '../../../src/platform/pictureCache';
import { position } from '../../../src/platform/position';
import { pushes } from '../../../src/platform/pushes';
import { qrCamera } from '../../../src/platform/qrCamera';
import { recorder } from '../../../src/platform/recorder';
import { restartRuntime } from '../../../src/platform/restart';
import { returnCover } from '../../../src/platform/returnCover';
import { openRingtone } from '../../../src/platform/ringtone';
import { rtc } from '../../../src/platform/rtc';
import { satelliteLink } from '../../../src/platform/satelliteLink';
import { sayAloud } from '../../../src/platform/sayAloud';
import { screenCapture } from '../../../src/platform/screenCapture';
import { secureStore } from '../../../src/platform/secureStore';
import { share } from '../../../src/platform/share';
import { sharedContent } from '../../../src/platform/sharedContent';
import { sodium } from '../../../src/platform/sodium';
import { sound } from '../../../src/platform/sound';
import { splash } from '../../../src/platform/splash';
import { sqlite } from '../../../src/platform/sqlite';
import { steadyClock } from '../../../src/platform/steadyClock';
import { updateService } from '../../../src/platform/updateService';
import { video } from '../../../src/platform/video';
import { videoCutter } from '../../../src/platform/videoCutter';
import { videoFrames } from '../../../src/platform/videoFrames';

type Door = {
  /** Goes through everything that the door offers. */
  ask: () => unknown;
  answers?: unknown;
};

const EVERY_PERMISSION = [
  'microphone',
  'camera',
  'gallery',
  'location',
  'notifications',
] as const;

const bytesOf = (text: string) => new TextEncoder().encode(text);

async function listOf<T>(items: AsyncIterable<T>): Promise<T[]> {
  const list: T[] = [];
  for await (const item of items) list.push(item);
  return list;
}

/** By the names of the files in src/platform. */
export const doors: Record<string, Door> = {
  appState: {
    ask() {
      appState.onChange(() => undefined)();
      return appState.current();
    },
    answers: 'active',
  },
  backButton: { ask: () => onBackButton(() => undefined)() },
  buildInfo: {
    ask: () => buildInfo,
    answers: {
      version: '1.2.1',
      buildNumber: '1',
      system: 'android 35',
      deviceName: 'Pixel 8',
    },
  },
  callDevice: {
    async ask() {
      const call = {
        conversationId: 'chat',
        callerName: 'Omar',
        isVideo: true,
        invitationId: null,
      };
      callDevice.addCallCancelListener(() => undefined).remove();
      callDevice.addPipListener(() => undefined).remove();
      callDevice.stopNativeRinging();
      callDevice.setAccounts([]);
      callDevice.setAppForeground(true);
      callDevice.setOngoingCall(call);
      callDevice.setOngoingCall(null);
      callDevice.cancelIncomingCallNotification();
      callDevice.setShowOverLockScreen(false);
      callDevice.setPipEnabled(true);
      callDevice.stayLarge(false);
      return [
        callDevice.showIncomingCallNotification(call),
        await callDevice.waitToRingAsync(),
        callDevice.isOwnLink('seal'),
        callDevice.setCallAudio(true, false),
        callDevice.isHeadsetConnected(),
        callDevice.setCallScreenAwake(true, true),
        callDevice.startIncomingRing(),
        callDevice.startRingback(),
        callDevice.canUseFullScreenIntent(),
        callDevice.openFullScreenIntentSettings(),
        callDevice.isIgnoringBatteryOptimizations(),
        callDevice.requestIgnoreBatteryOptimizations(),
        callDevice.isPipSupported(),
        callDevice.enterPip(),
        callDevice.isInPip(),
      ];
    },
    answers: [
      ...[true, true, true, true, false, true, true, true],
      ...[true, true, true, true, true, true, false],
    ],
  },
  clipboard: {
    async ask() {
      await clipboard.writeTextAsync('أهلا');
      return clipboard.readTextAsync();
    },
    answers: 'أهلا',
  },
  contacts: {
    async ask() {
      await addressBook.openSettingsAsync();
      return [
        await addressBook.isAllowedAsync(),
        await addressBook.requestAsync(),
        await addressBook.listAsync(),
      ];
    },
    answers: [true, true, [{ name: 'Omar', numbers: ['+961 70 1'] }]],
  },
  dateDialog: {
    async ask() {
      const value = new Date('2027-01-05T20:00:00Z');
      const date = await dateDialog.askAsync({
        part: 'date',
        value,
        earliest: value,
      });
      await dateDialog.closeAsync('date');
      return [
        date?.toISOString(),
        await dateDialog.askAsync({ part: 'time', value }),
      ];
    },
    answers: ['2027-01-06T20:00:00.000Z', null],
  },
  deviceAuth: {
    ask: async () => [
      await deviceAuth.isSetUpAsync(),
      await deviceAuth.authenticateAsync({ prompt: 'Unlock', cancel: 'No' }),
    ],
    answers: [true, true],
  },
  digest: {
    ask: async () => [
      digest.randomUUID().length,
      digest.randomBytes(3).length,
      (await digest.sha256Async('é')).slice(0, 8),
      (await digest.sha256BytesAsync(bytesOf('é')))[0],
    ],
    answers: [36, 3, '4a99557e', 0x4a],
  },
  documentPicker: {
    ask: () => documentPicker.pickAsync(),
    answers: {
      uri: 'content://documents/1',
      name: 'Report.pdf',
      mimeType: 'application/pdf',
      byteSize: 120_000_000,
    },
  },
  files: {
    async ask() {
      const folder = `${files.documentsFolder}a%20b/`;
      const text = `${folder}é.txt`;
      const copy = `${files.cacheFolder}copy.txt`;
      await files.writeAsync(text, 'first');
      await files.writeAsync(text, bytesOf('hello'));
      await files.copyAsync(text, copy);
      await files.moveAsync(copy, `${folder}moved.txt`);
      const writer = await files.openWriterAsync(`${folder}pieces.txt`);
      await writer.write(bytesOf('12'));
      await writer.write(bytesOf('34'));
      await writer.close();
      const pushes = `${backendAddress.url}/local/pushes`;
      const found = [
        (await files.infoAsync(text))?.size,
        await files.infoAsync(copy),
        (await files.readBytesAsync(text)).length,
        (await listOf(files.readPieces(text, 2))).length,
        (await listOf(files.readPieces(text, 2, 3))).length,
        (await listOf(files.readPieces('content://a/1', 2, 1))).length,
        (await files.infoAsync('content://a/1'))?.size,
        await files.readTextAsync(`${folder}pieces.txt`),
        (await files.uploadAsync(text, pushes)).status,
        (await files.downloadAsync(pushes, `${folder}pushes.json`)).status,
        (await files.listAsync(folder)).sort(),
        (await files.usageAsync(folder)).files,
      ];
      await files.removeAsync(folder);
      return [...found, await files.listAsync(folder)];
    },
    answers: [
      ...[5, null, 5, 3, 1, 2, 5, '1234', 200, 200],
      ['moved.txt', 'pieces.txt', 'pushes.json', 'é.txt'],
      4,
      [],
    ],
  },
  fonts: { ask: () => Promise.all(fonts.forArabic.map(fonts.loadAsync)) },
  foreignFrame: { ask: () => typeof ForeignFrame, answers: 'function' },
  handOver: {
    async ask() {
      const uri = `${files.cacheFolder}1f0a.pdf`;
      await files.writeAsync(uri, 'pages');
      const file = { uri, name: 'تقرير 100%.pdf', mimeType: 'application/pdf' };
      await handOver.toGalleryAsync(file);
      await handOver.openAsync(file);
      return [
        await handOver.shareAsync(file, 'Share'),
        await files.listAsync(`${files.cacheFolder}given/`),
      ];
    },
    answers: [true, ['تقرير 100%.pdf']],
  },
  haptics: {
    ask() {
      haptics.impact();
      haptics.selection();
      haptics.notice('success');
    },
  },
  headlessTask: {
    ask: () => registerHeadlessTask('listen', async () => undefined),
  },
  imageEditor: {
    async ask() {
      const uri = 'file:///picture.jpg';
      await imageEditor.sizeAsync(uri);
      const { width } = await imageEditor.saveJpegAsync(uri, {
        crop: { originX: 0, originY: 0, width: 9, height: 9 },
        resize: { width: 3 },
        quality: 0.7,
      });
      return width;
    },
    answers: 1024,
  },
  imagePicker: {
    ask: async () => [
      (await imagePicker.pickAsync(['image']))?.kind,
      (await imagePicker.pickSeveralAsync(2)).length,
      (await imagePicker.captureAsync('video'))?.mimeType,
    ],
    answers: ['image', 3, 'image/png'],
  },
  keepAwake: { ask: () => keepAwake()() },
  keyValueStore: {
    ask() {
      keyValueStore.setItem('kept', 'yes');
      keyValueStore.setItem('gone', 'no');
      keyValueStore.removeItem('gone');
      const isListed = keyValueStore.keys().includes('kept');
      return [
        keyValueStore.getItem('kept'),
        keyValueStore.getItem('gone'),
        isListed,
      ];
    },
    answers: ['yes', null, true],
  },
  layoutDirection: {
    ask() {
      layoutDirection.follow('en', { isRtl: false, isChosen: true });
      return [layoutDirection.isRtl(), layoutDirection.textAlignFor('rtl')];
    },
    answers: [false, 'right'],
  },
  links: {
    async ask() {
      await links.openAsync('https://example.org');
      return links.canOpenAsync('geo:33.9,35.5');
    },
    answers: true,
  },
  locale: {
    ask: () => [
      locale.languages(),
      locale.region(),
      locale.timeZone(),
      locale.uses24HourClock(),
    ],
    answers: [['en'], 'LB', 'Asia/Beirut', true],
  },
  navigationBar: { ask: () => systemNavigationBar.setDarkButtons(true) },
  networkPicture: {
    async ask() {
      const pushes = `${backendAddress.url}/local/pushes`;
      const uri = await fetchPicture(pushes, 'a b');
      const isKept =
        uri === (await fetchPicture('https://gone.invalid', 'a b'));
      const missing = `${backendAddress.url}/local/nothing`;
      return [
        (await files.infoAsync(uri)) !== null,
        isKept,
        await fetchPicture(missing).catch(() => 'fails'),
      ];
    },
    answers: [true, true, 'fails'],
  },
  networkState: {
    async ask() {
      networkState.onChange(() => undefined)();
      return networkState.fetchAsync();
    },
    answers: { isConnected: true, isInternetReachable: true, kind: 'wifi' },
  },
  nfc: {
    ask() {
      nfc.offer({ short: 'a', full: 'b' });
      nfc.startListening();
      nfc.onLink(() => undefined)();
      nfc.withdraw();
      nfc.openSettings();
      return [nfc.isSupported(), nfc.isOn()];
    },
    answers: [true, true],
  },
  notifications: {
    async ask() {
      const button = { identifier: 'reply', title: 'Reply', opensApp: false };
      const field = { submit: 'Send', placeholder: 'Reply…' };
      await notifications.setButtonsAsync('talk', [{ ...button, field }]);
      await notifications.createChannelAsync('news', {
        name: 'News',
        importance: 'low',
        vibrationPattern: [0],
        sound: null,
      });
      let isWanted = false;
      notifications.setHandler(() => ({
        banner: isWanted,
        list: isWanted,
        sound: false,
        badge: false,
      }));
      const message = {
        identifier: 'message',
        title: 'Omar',
        body: '{"kind":"call"}',
        data: { kind: 'message', groupName: null },
        channel: 'news',
        category: 'talk',
      };
      await notifications.postAsync(message);
      const unwanted = await notifications.listAsync();
      isWanted = true;
      await notifications.postAsync(message);
      const [shown] = await notifications.listAsync();
      await notifications.dismissAsync('message');
      notifications.onResponse(() => undefined)();
      const { channel, title, body, data } = message;
      for (const identifier of ['given up', 'kept'])
        await notifications.scheduleAsync(
          { identifier, channel, title, body, data },
          new Date('2099-01-01T09:00:00Z'),
        );
      await notifications.cancelScheduledAsync('given up');
      const scheduled = await notifications.listScheduledAsync();
      return [
        notifications.isAvailable,
        scheduled.map(({ at, ...one }) => [one, at.toISOString()]),
        unwanted,
        shown?.request,
        await notifications.listAsync(),
        notifications.takeLastResponse(),
      ];
    },
    answers: [
      true,
      [
        [
          {
            identifier: 'kept',
            title: 'Omar',
            body: '{"kind":"call"}',
            data: { kind: 'message', groupName: null },
            channel: 'news',
          },
          '2099-01-01T09:00:00.000Z',
        ],
      ],
      [],
      {
        identifier: 'message',
        content: {
          title: 'Omar',
          body: '{"kind":"call"}',
          data: { kind: 'message', groupName: null },
          categoryIdentifier: 'talk',
        },
      },
      [],
      null,
    ],
  },
  openingLink: { ask: () => openingLink.take('given'), answers: null },
  orientation: {
    async ask() {
      await orientation.allowAllAsync();
      await orientation.keepUprightAsync();
    },
  },
  periodicTask: {
    async ask() {
      periodicTask.define('sweep', async () => undefined);
      await periodicTask.registerAsync('sweep', 15);
    },
  },
  permissions: {
    async ask() {
      await permissions.openSettingsAsync();
      const answers = await Promise.all([
        ...EVERY_PERMISSION.map(permissions.readAsync),
        ...EVERY_PERMISSION.map(permissions.requestAsync),
        permissions.requestForCallAsync(['microphone', 'camera']),
      ]);
      return answers.flat().every(({ granted }) => granted);
    },
    answers: true,
  },
  phoneSound: {
    ask() {
      phoneSound.onMustStop(() => undefined)();
      phoneSound.quietOthers()();
    },
  },
  photoLibrary: {
    async ask() {
      const page = await photoLibrary.pageAsync({ albumId: '7', limit: 60 });
      const [first] = page.items;
      return [
        (await photoLibrary.readAccessAsync()).granted,
        (await photoLibrary.requestAccessAsync()).granted,
        await photoLibrary.albumsAsync(),
        page.next,
        first?.mediaType,
        first && (await photoLibrary.fileAsync(first)).slice(-4),
        first && (await photoLibrary.thumbnailAsync(first)),
      ];
    },
    answers: [
      ...[true, true, [{ id: '7', title: 'Camera' }]],
      ...['60', 'video', '.mp4', null],
    ],
  },
  photoPainter: {
    ask: () =>
      photoPainter.paintAsync(
        { uri: 'file:///sideways.jpg', quarterTurns: 0 },
        {
          shown: { width: 300, height: 400 },
          strokes: [{ d: 'M1.0,2.0 L3.0,4.0', color: '#FFFFFF', width: 9 }],
          labels: [],
        },
        { longestSide: 1600, quality: 0.9 },
      ),
    answers: {
      uri: 'file:///painted-0-11100001.jpg',
      width: 1200,
      height: 1600,
    },
  },
  pictureCache: {
    async ask() {
      await pictureCache.clearAsync();
      const uri = `${files.cacheFolder}face=2F1.jpg`;
      const missing = await pictureCache.openAsync(uri);
      await files.writeAsync(uri, 'picture');
      return [missing, (await pictureCache.openAsync(uri)) === uri];
    },
    answers: [null, true],
  },
  position: {
    async ask() {
      const current = await position.currentAsync();
      const followed = await new Promise((resolve) => {
        const stop = position.watch((found) => {
          stop();
          resolve(found);
        });
      });
      return [current, followed, await position.namesAsync(current)];
    },
    answers: [
      { latitude: 33.9, longitude: 35.5, accuracy: 12 },
      { latitude: 33.91, longitude: 35.5, accuracy: 12 },
      ['Corniche', 'Beirut', 'Lebanon'],
    ],
  },
  pushes: {
    async ask() {
      pushes.defineTask('hear', async () => undefined);
      await pushes.registerTaskAsync('hear');
      pushes.onTokenChange(() => undefined)();
      return (await pushes.tokenAsync())?.slice(0, 18);
    },
    answers: 'ExponentPushToken[',
  },
  qrCamera: {
    ask: async () => [
      await qrCamera.readAccessAsync(),
      await qrCamera.requestAccessAsync(),
      await qrCamera.readPictureAsync('file:///code.png'),
    ],
    answers: ['granted', 'granted', 'https://wendral.app/u/omar'],
  },
  recorder: {
    async ask() {
      const uri = `${files.documentsFolder}said.m4a`;
      const discarded = await recorder.startAsync(uri, () => undefined);
      await discarded.discardAsync();
      const isLeft = (await files.infoAsync(uri)) !== null;
      const opened = await recorder.startAsync(uri, () => undefined);
      await new Promise((resolve) => setTimeout(resolve, 150));
      const { durationMs, levels, makeAsync } = opened.finish();
      await makeAsync();
      const size = (await files.infoAsync(uri))?.size;
      await recorder.removeAsync(uri);
      return [isLeft, durationMs, levels[0], size];
    },
    answers: [false, 1_500, -20, 5],
  },
  restart: { ask: restartRuntime },
  returnCover: {
    ask() {
      returnCover.setUp(60_000, '#1A1B22');
      returnCover.setUp(null, '#1A1B22');
      returnCover.holdOff()();
      returnCover.lift(0);
    },
  },
  ringtone: {
    async ask() {
      const tone = openRingtone();
      await tone.playAsync();
      tone.close();
    },
  },
  rtc: {
    async ask() {
      const own = await rtc.openDevices({
        audio: true,
        video: { facingMode: 'user' },
      });
      const [voice] = own.getAudioTracks();
      const [picture] = own.getVideoTracks();
      const connection = rtc.connect({ iceServers: [] });
      if (voice) connection.addTrack(voice, own);
      const { sdp } = await connection.createOffer();
      const turned = picture && (await rtc.turnCamera(picture, 'environment'));
      const screen = await rtc.openScreen();
      rtc.playSound(own)();
      connection.close();
      rtc.release(screen);
      rtc.release(own);
      await new Promise((done) =>
        connection.addEventListener('signalingstatechange', done),
      );
      const late = await Promise.allSettled([
        connection.createOffer(),
        connection.setRemoteDescription({ type: 'answer', sdp }),
      ]);
      return [
        ...late.map(({ status }) => status),
        rtc.addressOf(own),
        connection.getSenders().length,
        sdp,
        turned?.getSettings().facingMode,
        rtc.videoCodecs()[0]?.mimeType,
      ];
    },
    answers: [
      ...['rejected', 'rejected'],
      ...['own', 0, 'v=0\r\n', 'environment', 'video/H264'],
    ],
  },
  satelliteLink: {
    // Without its module nothing is reported.
    ask: () => satelliteLink.onChange(() => undefined)(),
  },
  sayAloud: { ask: () => sayAloud('Omar: hello') },
  screenCapture: {
    ask() {
      screenCapture.setPrevented(true);
      screenCapture.setPrevented(false);
      return screenCapture.canPrevent;
    },
    answers: true,
  },
  secureStore: {
    async ask() {
      // The next start finds all of it.
      if (secureStore.getItem('kept') === null) {
        for (const key of ['changed', 'gone', 'kept'])
          secureStore.setItem(key, 'first');
        await secureStore.setItemAsync('changed', 'second');
        await secureStore.deleteItemAsync('gone');
      }
      return [
        secureStore.getItem('changed'),
        secureStore.getItem('gone'),
        await secureStore.getItemAsync('kept'),
      ];
    },
    answers: ['second', null, 'first'],
  },
  share: {
    async ask() {
      await share.smsAsync('+961701', 'Join & talk');
      return share.textAsync('Join');
    },
    answers: 'offered',
  },
  sharedContent: {
    ask() {
      sharedContent.onShare(() => undefined)();
      return sharedContent.takeAsync();
    },
    answers: null,
  },
  sodium: {
    async ask() {
      await sodium.ready;
      const key = sodium.randomBytes(32);
      const nonce = sodium.randomBytes(24);
      const box = sodium.boxKeyPair();
      const sign = sodium.signKeyPair();
      const signature = sodium.signDetached('text', sign.privateKey);
      const sealed = sodium.aeadEncrypt(bytesOf('ab'), 'to', nonce, key);
      const text = sodium.aeadEncryptText('\ufeffأهلا', 'to', nonce, key);
      return [
        sodium.boxSealOpen(sodium.boxSeal(bytesOf('abc'), box.publicKey), box)
          .length,
        sodium.aeadDecrypt(sealed, 'to', nonce, key).length,
        sodium.aeadDecryptText(text, 'to', key),
        sodium.signVerifyDetached(signature, 'text', sign.publicKey),
        sodium.hash('أ').length,
        sodium.passwordKey('أ', new Uint8Array(16)).length,
        sodium.toBase64(sodium.fromBase64('-_8')),
        sodium.toStandardBase64(sodium.fromStandardBase64('+/8=')),
      ];
    },
    answers: [3, 2, '\ufeffأهلا', true, 32, 32, '-_8', '+/8='],
  },
  sound: {
    ask() {
      const opened = sound.open('file:///v.m4a');
      opened.onChange(() => undefined)();
      opened.onEnd(() => undefined)();
      opened.setSpeed(1.5);
      opened.play();
      opened.seekTo(2);
      opened.pause();
      const { position } = opened.state();
      opened.close();
      return position;
    },
    answers: 2,
  },
  splash: {
    ask() {
      splash.keep();
      splash.hide();
    },
  },
  sqlite: {
    async ask() {
      const first = await sqlite.openDatabaseAsync('first.db');
      await first.getFirstAsync('PRAGMA journal_mode = WAL');
      await first.execAsync('CREATE TABLE t (a, b)');
      const add = 'INSERT INTO t VALUES (?, ?)';
      const { changes, lastInsertRowId } = await first.runAsync(add, [
        'أهلا',
        new Uint8Array([1, 2]),
      ]);
      await first
        .withTransactionAsync(async (transaction) => {
          await transaction.runAsync(add, [true, null]);
          throw new Error('rolled back');
        })
        .catch(() => undefined);
      const find = 'SELECT a FROM t WHERE a = ?';
      const rows = await first.getAllAsync(find, ['أهلا']);

      const saved = await sqlite.openFileAsync(`${files.cacheFolder}copy.db`);
      await sqlite.copyDatabaseAsync(first, saved);
      const second = await sqlite.openDatabaseAsync('second.db');
      await sqlite.copyDatabaseAsync(saved, second);
      const row = await second.getFirstAsync<{ b: Uint8Array }>(
        'SELECT b FROM t',
      );
      await saved.closeAsync();

      // A process may end when it has deleted no more than the database itself.
      const folder = `file://${first.databasePath.replace(/first.db$/, '')}`;
      await files.writeAsync(`${folder}lost.db-wal`, 'texts');
      await first.closeAsync();
      for (const name of ['first.db', 'lost.db'])
        await sqlite.deleteDatabaseAsync(name);
      const left = await files.listAsync(folder);
      return [
        ...[changes, lastInsertRowId, rows, row?.b.length],
        left.filter((name) => /^(first|lost)/.test(name)),
      ];
    },
    answers: [1, 1, [{ a: 'أهلا' }], 2, []],
  },
  steadyClock: {
    // A clock that can be set tells the time of day.
    ask: () => steadyClock.now() < Date.now() / 2,
    answers: true,
  },
  updateService: {
    async ask() {
      updateService.onUpdatePending(() => undefined)();
      updateService.setChannel(null);
      return [
        updateService.isAvailable,
        updateService.isUpdatePending(),
        await updateService.fetchNewerAsync(),
      ];
    },
    answers: [false, false, false],
  },
  video: {
    ask() {
      const opened = video.open('file:///v.mp4');
      opened.onChange(() => undefined)();
      opened.onEnd(() => undefined)();
      opened.play();
      opened.seekTo(2);
      opened.setMuted(true);
      opened.setSeeking(true);
      opened.pause();
      const { position } = opened.state();
      opened.close();
      return position;
    },
    answers: 2,
  },
  videoCutter: {
    async ask() {
      const stop = new AbortController();
      const cut = { startMs: 1_000, endMs: 3_500, keepSound: false };
      const made = videoCutter.cutAsync('file:///v.mp4', cut, stop.signal);
      stop.abort();
      return (await made).durationMs;
    },
    answers: 2_500,
  },
  videoFrames: {
    async ask() {
      const video = 'file:///a%20film.mp4';
      const frame = await videoFrames.saveJpegAsync(video, 1_000);
      const stills = await videoFrames.saveStillsAsync(video, [1, 2], 46);
      return [frame, ...stills].map((picture) => picture?.slice(-4));
    },
    answers: ['.png', '.png', '.png'],
  },
};
