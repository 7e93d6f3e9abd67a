import type { Call, Native, Runtime } from '../runtime';

/**
 * Nothing moves here: an animation is at its end at once, and whoever waits for
 * that is told.
 */
const UNMOVED = [
  'addAnimatedEventToView',
  'addListener',
  'connectAnimatedNodes',
  'connectAnimatedNodeToView',
  'createAnimatedNode',
  'disconnectAnimatedNodeFromView',
  'disconnectAnimatedNodes',
  'dropAnimatedNode',
  'extractAnimatedNodeOffset',
  'finishOperationBatch',
  'flattenAnimatedNodeOffset',
  'removeAnimatedEventFromView',
  'removeListeners',
  'restoreDefaultValues',
  'setAnimatedNodeOffset',
  'setAnimatedNodeValue',
  'startListeningToAnimatedNodeValue',
  'startOperationBatch',
  'stopAnimation',
  'stopListeningToAnimatedNodeValue',
];

export const animatedModule = (setTimer: Call): Record<string, Native> => ({
  ...Object.fromEntries(UNMOVED.map((name) => [name, () => undefined])),
  startAnimatingNode: (
    _id: number,
    _node: number,
    { toValue }: { toValue: number },
    end: Call,
  ) => setTimer(() => end({ finished: true, value: toValue }), 16),
  getValue: (_node: number, answer: Call) => answer(0),
});

/** A shared value has no second thread to be shared with: it lives in the script. */
const WORKLETS = `(() => {
  const last = (next, now) => {
    const animation = next?.__isAnimationDefinition ? next() : next;
    if (!animation?.onFrame) return next;
    let time = 0;
    animation.onStart(animation, now, time, null);
    while (time < 30_000 && !animation.onFrame(animation, (time += 16)));
    queueMicrotask(() => animation.callback?.(true, animation.current));
    return animation.current;
  };
  const sharedValue = (_host, _ref, decorator) => {
    let value = decorator?.__closure?.initial;
    const get = () => value;
    const set = (next) => {
      const isChange = typeof next === 'function' && !next.__isAnimationDefinition;
      value = last(isChange ? next(value) : next, value);
    };
    return {
      __shareableRef: true,
      _isReanimatedSharedValue: true,
      get value() { return value; },
      set value(next) { value = last(next, value); },
      get, getSync: get, getAsync: async () => value,
      set, setSync: set, setAsync: set,
      modify() {}, addListener() {}, removeListener() {},
    };
  };
  Object.defineProperty(globalThis, '__shareableGuestUnpacker', {
    get: () => sharedValue,
    set() {},
  });
  const answers = {
    createSynchronizable: (of) => ({ __synchronizableRef: true, value: of?.value ?? of }),
    getStaticFeatureFlag: () => false,
    getUIRuntimeHolder: () => ({}),
    getUISchedulerHolder: () => ({}),
  };
  return new Proxy({}, {
    get(_, name) {
      if (typeof name !== 'string') return undefined;
      if (answers[name]) return answers[name];
      if (name.startsWith('synchronizableGet')) return (of) => of.value;
      if (name.startsWith('synchronizableSet'))
        return (of, next) => { of.value = next?.value ?? next; };
      if (name.startsWith('create'))
        return (value) => ({ __serializableRef: true, value });
      return () => undefined;
    },
  });
})()`;

const REANIMATED = `new Proxy({ getSettledUpdates: () => [], getStaticFeatureFlag: () => false }, {
  get: (answers, name) =>
    typeof name === 'string' ? (answers[name] ?? (() => 1)) : undefined,
})`;

export const animationPackages = ({
  global,
  inside,
}: Runtime): Record<string, Record<string, Native>> => ({
  WorkletsModule: {
    installTurboModule() {
      global.__workletsModuleProxy = inside(WORKLETS);
      return true;
    },
    start: () => undefined,
  },
  ReanimatedModule: {
    installTurboModule() {
      global.__reanimatedModuleProxy = inside(REANIMATED);
      return true;
    },
  },
});
