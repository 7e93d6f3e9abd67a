/*
 * Gives the script a global `expo` whose modules are put together from two sources: the Kotlin
 * declarations decide which functions, classes and views exist, and `answers` decides what they
 * do. A lookup in the `modules` proxy goes to `find`, which builds a module at its first use and
 * keeps it in `found`. The listeners that a script adds therefore sit on the same object through
 * which the returned function later emits. Classes are written as script text and get their
 * behaviour as functions wrapped by `native`.
 */
import { randomUUID } from 'node:crypto';

import type { Call, Native, Runtime } from '../runtime';
import type { Answers, ClassAnswers } from './answers';
import { declaredModules, type Declaration } from './kotlin';

/**
 * Read once while this module loads, so importers wait for it and each installation in the process
 * shares the same map.
 */
const declared = await declaredModules();

/** Expo's own base classes, which its C++ makes in the script's world. */
const BASE = `(() => {
  class EventEmitter {
    listeners = new Map();
    addListener(name, listener) {
      this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener));
      return { remove: () => this.removeListener(name, listener) };
    }
    removeListener(name, listener) { this.listeners.get(name)?.delete(listener); }
    removeAllListeners(name) { this.listeners.delete(name); }
    emit(name, ...values) { this.listeners.get(name)?.forEach((listener) => listener(...values)); }
    listenerCount(name) { return this.listeners.get(name)?.size ?? 0; }
  }
  class NativeModule extends EventEmitter {}
  class SharedObject extends EventEmitter { release() {} }
  class SharedRef extends SharedObject {}
  return { EventEmitter, NativeModule, SharedObject, SharedRef };
})()`;

/**
 * `expo` is looked up when a class is made, so `global.expo` has to be set by then; that holds
 * because classes are first made in `find`. Methods and accessors sit on the prototype and pass
 * the instance as the first argument. Getter and setter share one job: reading calls it with the
 * instance alone, writing adds the value.
 */
const NEW_CLASS = `(construct, functions, properties) => {
  class Native extends expo.SharedObject {
    constructor(...values) {
      super();
      construct(this, ...values);
    }
  }
  for (const [name, job] of Object.entries(functions))
    Native.prototype[name] = function (...values) { return job(this, ...values); };
  for (const [name, read] of Object.entries(properties))
    Object.defineProperty(Native.prototype, name, {
      configurable: true,
      get() { return read(this); },
      set(value) { read(this, value); },
    });
  return Native;
}`;

const nothing = () => undefined;
const allowed = () => ({
  status: 'granted',
  granted: true,
  canAskAgain: true,
  expires: 'never',
});

/**
 * Every module has exactly the functions that its Kotlin source declares, so a
 * call that Android lacks fails here as there. What has no answer does nothing.
 */
export function installExpoModules(
  { global, inside, give, native, safely, faults }: Runtime,
  answers: Record<string, Answers>,
) {
  function functionsOf(
    functions: Declaration['functions'],
    known: Record<string, Native> = {},
  ) {
    const jobs: Record<string, Call> = {};
    for (const [name, kind] of functions) {
      // The full name goes first, so an answer can treat the `Sync` form differently. Otherwise
      // `closeSync` and `closeAsync` both find an answer called `close`, and an unanswered
      // `requestPermissionsAsync` is granted because its base ends in `Permissions`.
      const base = name.replace(/(Sync|Async)$/, '');
      const job =
        known[name] ??
        known[base] ??
        (base.endsWith('Permissions') ? allowed : nothing);
      // The declared kind decides how a failure arrives: a job that throws does so directly in a
      // sync function, but rejects the promise of an async one.
      jobs[name] = native(
        kind === 'sync'
          ? job
          : async (...values: unknown[]) => (job as Call)(...values),
      );
    }
    return jobs;
  }

  function classOf(
    { functions, statics, properties }: Declaration,
    known: ClassAnswers = {},
  ) {
    const getters = properties.map((name) => [
      name,
      native(known.properties?.[name] ?? nothing),
    ]);
    const made = inside<Call>(NEW_CLASS)(
      native(known.construct ?? nothing),
      functionsOf(functions, known.functions),
      Object.fromEntries(getters),
    );
    // Statics draw on the same answers as the methods but sit on the class itself, so their jobs
    // get no instance before the arguments.
    return Object.assign(made as object, functionsOf(statics, known.functions));
  }

  /** What a view does when it is told to. The first one answers for the module. */
  const viewFunctionsOf = (module: string, views: Declaration[]) =>
    Object.fromEntries(
      views.flatMap(({ name, functions }, place) => {
        // No answers are passed here, so a view's functions exist but have only the default jobs.
        const jobs = functionsOf(functions);
        const named = [`${module}_${name}`, jobs];
        // A module `M` with the views `A` and `B` gives the keys `M`, `M_A` and `M_B`, where `M`
        // and `M_A` are the same object.
        return place === 0 ? [[module, jobs], named] : [named];
      }),
    );

  const base = inside<Record<string, new () => object>>(BASE);
  const found = new Map<string, object>();

  function find(name: string): object | undefined {
    const kotlin = declared.get(name);
    // An undeclared name gives undefined, and a module that was built before is returned as it is,
    // with its listeners.
    if (!kotlin || found.has(name)) return found.get(name);
    const { constants, functions, classes } = answers[name] ?? {};
    // Later parts win over earlier ones with the same name, so a constant from the answers would
    // replace a declared function.
    const module = Object.assign(
      new base.NativeModule!(),
      functionsOf(kotlin.functions, functions),
      Object.fromEntries(
        kotlin.classes.map((type) => [
          type.name,
          classOf(type, classes?.[type.name]),
        ]),
      ),
      {
        __expo_module_name__: name,
        ViewPrototypes: viewFunctionsOf(name, kotlin.views),
      },
      give(constants),
    );
    found.set(name, module);
    return module;
  }

  function getViewConfig(moduleName: string, viewName?: string) {
    const views = declared.get(moduleName)?.views ?? [];
    const view = viewName
      ? views.find(({ name }) => name === viewName)
      : views[0];
    // A missing view is noted in `faults` instead of thrown, and the caller gets null.
    if (!view) {
      faults.add(`${moduleName} has no view '${viewName ?? ''}' on Android`);
      return null;
    }
    // An event `onLoad` is listed as `topOnLoad` and points back to `onLoad`, the name under which
    // the view takes its handler.
    return {
      validAttributes: Object.fromEntries(
        view.properties.map((name) => [name, true]),
      ),
      directEventTypes: Object.fromEntries(
        view.events.map((name) => [
          `top${name.charAt(0).toUpperCase()}${name.slice(1)}`,
          { registrationName: name },
        ]),
      ),
    };
  }

  global.expo = {
    ...base,
    modules: new Proxy(
      {},
      {
        get: (_, name) => (typeof name === 'string' ? find(name) : undefined),
        // Asking with `in` consults the declarations alone and builds nothing.
        has: (_, name) => declared.has(String(name)),
      },
    ),
    getViewConfig: native(getViewConfig),
    installOnUIRuntime: nothing,
    uuidv4: () => randomUUID(),
  };

  /** Tells the script's listeners. */
  return (module: string, event: string, value: object) =>
    safely(() => {
      // `emit` reads `this.listeners`, so once taken off the module it must be called with that
      // module again. An event for a module that the script has not used yet builds it and reaches
      // no listener.
      const { emit } = find(module) as { emit: Call };
      emit.call(find(module), event, give(value));
    });
}
