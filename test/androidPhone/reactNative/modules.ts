import type { Call, Native, Runtime } from '../runtime';
import { INSETS, SCREEN } from '../screen/layout';
import { animatedModule, animationPackages } from './animations';
import { installSodium } from './sodium';
import { webRtcModule } from './webrtc';
import { webSocketModule } from './webSockets';

const SCALE = 2.625;

type Module = Record<string, Native>;

const nothing = () => undefined;
const events = { addListener: nothing, removeListeners: nothing };
const constants = (value: object) => ({ getConstants: () => value });

/** Looked for by what does without them on Android. */
const ABSENT = new Set([
  'AccessibilityManager',
  'ActionSheetManager',
  'EXDevLauncher',
  'ExpoGo',
  'ExpoObserve',
  'FileReaderModule',
  'FrameRateLogger',
  'LinkingManager',
  'ModalManager',
  'NativePerformanceCxx',
  'NativeUnimoduleProxy',
  'OvuNetwork',
  'RNEdgeToEdge',
  'RNVectorIconsManager',
  'RNVectorIconsModule',
]);

/** React Native's own defaults hold. */
const featureFlags: Module = new Proxy({}, { get: () => nothing });

/** What React Native and the packages that speak to it directly find on a phone. */
export function installNativeModules(
  runtime: Runtime,
  emit: (event: string, value: object) => void,
  elements: Module,
  isInFront: () => boolean,
  endTask: (id: number) => void,
  firstLink: () => string | null,
): void {
  const { global, inside, native, faults, atEnd } = runtime;
  const pixels = {
    width: SCREEN.width * SCALE,
    height: SCREEN.height * SCALE,
    scale: SCALE,
    fontScale: 1,
    densityDpi: 420,
  };
  const setTimer = global.setTimeout as Call;
  const appState = () => (isInFront() ? 'active' : 'background');

  const modules: Record<string, Module> = {
    PlatformConstants: constants({
      isTesting: false,
      reactNativeVersion: { major: 0, minor: 86, patch: 3, prerelease: null },
      Version: 35,
      Release: '15',
      Model: 'Pixel 8',
      Brand: 'google',
      Manufacturer: 'Google',
      uiMode: 'normal',
    }),
    DeviceInfo: constants({
      isEdgeToEdge: true,
      Dimensions: {
        windowPhysicalPixels: pixels,
        screenPhysicalPixels: pixels,
      },
    }),
    SourceCode: constants({ scriptURL: 'assets://index.android.bundle' }),
    AppState: {
      ...events,
      getConstants: () => ({ initialAppState: appState() }),
      getCurrentAppState: (answer: Call) => answer({ app_state: appState() }),
    },
    Appearance: {
      ...events,
      getColorScheme: () => 'light',
      setColorScheme: nothing,
    },
    I18nManager: {
      ...constants({ isRTL: false, doLeftAndRightSwapInRTL: true }),
      allowRTL: nothing,
      forceRTL: nothing,
    },
    StatusBarManager: {
      ...constants({ HEIGHT: INSETS.top, DEFAULT_BACKGROUND_COLOR: 0 }),
      setColor: nothing,
      setTranslucent: nothing,
      setStyle: nothing,
      setHidden: nothing,
    },
    // All of it has gone through console.error already.
    ExceptionsManager: { reportException: nothing },
    DeviceEventManager: { invokeDefaultBackPressHandler: nothing },
    IntentAndroid: {
      getInitialURL: async () => firstLink(),
      canOpenURL: async () => true,
      openURL: async () => true,
      openSettings: async () => true,
    },
    AccessibilityInfo: {
      isReduceMotionEnabled: (answer: Call) => answer(false),
      isTouchExplorationEnabled: (answer: Call) => answer(false),
      announceForAccessibility: nothing,
      getRecommendedTimeoutMillis: (usual: number, answer: Call) =>
        answer(usual),
    },
    PermissionsAndroid: {
      requestPermission: async () => 'granted',
      requestMultiplePermissions: async (names: string[]) =>
        Object.fromEntries(Array.from(names, (name) => [name, 'granted'])),
    },
    HeadlessJsTaskSupport: { notifyTaskFinished: endTask },
    KeyboardObserver: events,
    Networking: events,
    BlobModule: constants({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: '' }),
    ShareModule: { share: async () => ({ action: 'sharedAction' }) },
    DialogManagerAndroid: constants({}),
    SoundManager: { playTouchSound: nothing },
    WebSocketModule: { ...events, ...webSocketModule(emit, atEnd) },
    NativeMicrotasksCxx: {
      queueMicrotask: inside<Call>(
        '(job) => { Promise.resolve().then(() => job()); }',
      ),
    },
    NativeIdleCallbacksCxx: {
      requestIdleCallback: (job: Call) =>
        setTimer(() => job({ didTimeout: false, timeRemaining: () => 20 }), 1),
      cancelIdleCallback: global.clearTimeout as Call,
    },
    NativeReactNativeFeatureFlagsCxx: featureFlags,
    NativeDOMCxx: elements,
    NativeAnimatedModule: animatedModule(setTimer),

    // Whoever is asked chooses the next day, and leaves the clock as it is.
    RNCDatePicker: {
      open: async ({ value }: { value: number }) => ({
        action: 'dateSetAction',
        timestamp: value + 24 * 60 * 60_000,
        utcOffset: 0,
      }),
      dismiss: async () => false,
    },
    RNCTimePicker: {
      open: async () => ({ action: 'dismissedAction' }),
      dismiss: async () => false,
    },
    // Looked for with these two, and never used.
    RNCMaterialDatePicker: {},
    RNCMaterialTimePicker: {},
    RNCSafeAreaContext: constants({
      initialWindowMetrics: {
        insets: INSETS,
        frame: { x: 0, y: 0, ...SCREEN },
      },
    }),
    RNSModule: {},
    ImageLoader: {},
    RNCWebViewModule: { shouldStartLoadWithLockIdentifier: nothing },
    RNSVGRenderableModule: {},
    RNSVGSvgViewModule: {},
    RNCNetInfo: {
      ...events,
      configure: nothing,
      getCurrentState: async () => ({
        type: 'wifi',
        isConnected: true,
        isInternetReachable: true,
        details: { isConnectionExpensive: false },
      }),
    },
    RNGestureHandlerModule: {
      install: () => true,
      flushOperations: nothing,
      createGestureHandler: nothing,
      attachGestureHandler: nothing,
      updateGestureHandler: nothing,
      dropGestureHandler: nothing,
      configureRelations: nothing,
      setGestureHandlerConfig: nothing,
    },
    KeyboardController: {
      ...events,
      ...constants({ keyboardBorderRadius: 0 }),
      setInputMode: nothing,
      setDefaultMode: nothing,
      preload: nothing,
      dismiss: nothing,
      setFocusTo: nothing,
    },
    ...animationPackages(runtime),
    WebRTCModule: webRtcModule(emit, (error) => faults.add(error)),
    Libsodium: { install: () => installSodium(runtime) },
  };

  function find(name: string): object | null {
    const module = modules[name];
    if (!module && !ABSENT.has(name))
      faults.add(`native module '${name}' is asked for and not answered`);
    if (!module) return null;
    return new Proxy(module, {
      get(_, key) {
        const job = module[String(key)];
        return job && native(job);
      },
    });
  }
  global.__turboModuleProxy = find;
  global.nativeModuleProxy = new Proxy(
    {},
    { get: (_, name) => (typeof name === 'string' ? find(name) : undefined) },
  );
}
