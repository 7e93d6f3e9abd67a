// What Expo's packages and the application's own modules offer on Android, read
// from their Kotlin sources.
import { linkedSources } from '../androidSources';

export type Declaration = {
  name: string;
  functions: Map<string, 'sync' | 'async'>;
  statics: Map<string, 'sync' | 'async'>;
  /** Read from an object, or set on a view. */
  properties: string[];
  events: string[];
};

export type ModuleDeclaration = Declaration & {
  classes: Declaration[];
  views: Declaration[];
};

const declaration = (name = ''): Declaration => ({
  name,
  functions: new Map(),
  statics: new Map(),
  properties: [],
  events: [],
});

const WORDS =
  /\b(Name|AsyncFunction|Function|StaticAsyncFunction|StaticFunction|Property|Prop|Events|Class|View)\b\s*(?:<([^(]*?)>)?\s*\(?\s*(?:"([^"]*)"|([\w.]+)::class)?/g;

/** Without comments, and without the braces in texts, so that braces can be counted. */
const plain = (code: string) =>
  code.replace(
    /"""[\s\S]*?"""|"(?:[^"\\\n]|\\.)*"|\/\*[\s\S]*?\*\/|\/\/[^\n]*/g,
    (piece) => (piece.startsWith('"') ? piece.replace(/[{}]/g, ' ') : ' '),
  );

/** What several views share in a function of its own stands in each of them then. */
function withShared(code: string): string {
  const functions = code.matchAll(
    /ViewDefinitionBuilder<\w+>\.(\w+)\(\)\s*\{/g,
  );
  return [...functions].reduce((whole, { 0: head, 1: name, index }) => {
    const start = index + head.length;
    const shared = code.slice(start, code.indexOf('\n}', start));
    return whole.replace(
      new RegExp(`\\b${name}<\\w+>\\(\\)`, 'g'),
      () => shared,
    );
  }, code);
}

/** `Name(NAME)` with the text in a constant. */
function nameInConstant(code: string): string {
  const [, constant] = /\bName\((\w+)\)/.exec(code) ?? [];
  if (!constant) return '';
  return new RegExp(`\\b${constant}\\s*=\\s*"([^"]+)"`).exec(code)?.[1] ?? '';
}

/** What `Events(…)` lists, itself or in a constant. */
function eventNames(code: string, at: number): string[] {
  const listFrom = (start: number) =>
    code.slice(start, code.indexOf(')', start));
  const given = listFrom(at);
  const [, constant] = /\((\w+)$/.exec(given) ?? [];
  const list = constant ? listFrom(code.indexOf(`val ${constant} =`)) : given;
  return [...list.matchAll(/"([^"]+)"/g)].map(([, event = '']) => event);
}

function readModule(source: string): ModuleDeclaration | null {
  const code = withShared(plain(source));
  const start = code.search(/ModuleDefinition\s*\{/);
  if (start < 0 || !/:\s*Module\(\)/.test(code)) return null;

  const module = { ...declaration(), classes: [], views: [] };
  const open: { depth: number; into: Declaration }[] = [];
  let depth = 0;
  let at = 0;
  for (const match of code.matchAll(WORDS)) {
    if (match.index < start) continue;
    for (; at < match.index; at += 1)
      depth += Number(code[at] === '{') - Number(code[at] === '}');
    while (open.length > 0 && depth <= (open.at(-1)?.depth ?? 0)) open.pop();
    const into = open.at(-1)?.into ?? module;

    const [, word = '', generic, text, type = generic] = match;
    const kind = word.includes('Async') ? 'async' : 'sync';
    if (word === 'Events') into.events.push(...eventNames(code, match.index));
    else if (word === 'Class' || word === 'View') {
      const inner = declaration(text ?? type?.split('.').at(-1));
      if (!inner.name) continue;
      const list: Declaration[] =
        word === 'Class' ? module.classes : module.views;
      list.push(inner);
      open.push({ depth, into: inner });
    } else if (!text) continue;
    else if (word === 'Name') into.name = text;
    else if (word.startsWith('Static')) into.statics.set(text, kind);
    else if (word.endsWith('Function')) into.functions.set(text, kind);
    else into.properties.push(text);
  }
  module.name ||= nameInConstant(code);
  return module.name ? module : null;
}

/** Every native module in Expo's way by its name. */
export async function declaredModules() {
  const modules = new Map<string, ModuleDeclaration>();
  for (const code of await linkedSources(/\.kt$/)) {
    const module = readModule(code);
    if (module) modules.set(module.name, module);
  }
  return modules;
}
