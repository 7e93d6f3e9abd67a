// Turns Android's list of signatures into Java sources without bodies, which a
// compiler reads in place of the Android SDK.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

const NULLNESS = 'android.annotation';

/** Without annotations, except those that say whether something can be null. */
const plain = (text) =>
  text
    .replace(
      /@(?!interface\b)([\w.]+)(\((?:[^()]|\([^()]*\))*\))?\s*/g,
      (_, name) =>
        /^(Nullable|NonNull)$/.test(name) ? `@${NULLNESS}.${name} ` : '',
    )
    .trim();

/** Divides a text where the pattern's single characters stand outside brackets. */
function split(text, separator) {
  const parts = [''];
  let depth = 0;
  for (const character of text) {
    if ('<({'.includes(character)) depth += 1;
    if ('>)}'.includes(character)) depth -= 1;
    if (depth === 0 && character === separator) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts.map((part) => part.trim()).filter(Boolean);
}

/** "extends A implements B<C, D> E": the list has no commas there. */
function head(line) {
  const words = split(plain(line).replace(/\s*\{$/, ''), ' ');
  const at = words.findIndex((word) => /^(class|enum|@?interface)$/.test(word));
  const [kind, fullName, ...parents] = words.slice(at);
  const [, path, generics] = /^([\w.]+)(.*)$/.exec(fullName);
  const names = path.split('.');
  const isKeyword = (word) => /^(extends|implements)$/.test(word);
  const ancestry = parents
    .map((word, index) =>
      isKeyword(word) || isKeyword(parents[index - 1])
        ? ` ${word}`
        : `, ${word}`,
    )
    .join('');
  const isAnnotation = kind === '@interface';
  return {
    names,
    kind,
    text: `${words.slice(0, at).join(' ')} ${kind} ${names.at(-1)}${generics}${isAnnotation ? '' : ancestry}`,
  };
}

function member(line, { kind }) {
  const [, word, rest] = /^(\w+)\s+(.*?);(?:\s*\/\/.*)?$/.exec(line) ?? [];
  if (word === 'field') return `${plain(rest)};`;
  if (word !== 'method' && word !== 'ctor') return '';
  const text = plain(rest);
  const open = text.indexOf('(');
  const close = text.lastIndexOf(')');
  let start = text.slice(0, open);
  if (word === 'ctor') start = start.replace(/[\w.]+\.(\w+)$/, '$1');
  if (kind === 'enum' && /\b(values|valueOf)$/.test(start)) return '';
  const values = split(text.slice(open + 1, close), ',');
  const named = values.map((type, index) => `${type} p${index}`).join(', ');
  return `${start}(${named})${text.slice(close + 1)};`;
}

/** Writes one file for each outer class. One that is named again gets more members. */
export function writeJavaSources(signatures, folder) {
  const classes = new Map();
  let packageName = '';
  let current;
  for (const line of signatures.split('\n').map((one) => one.trim())) {
    if (line.startsWith('package '))
      packageName = plain(line.slice(8)).replace(/\s*\{$/, '');
    else if (line === '}') current = undefined;
    else if (!line || line.startsWith('//')) continue;
    else if (current) {
      const [, constant] = /^enum_constant .*\s(\w+);/.exec(line) ?? [];
      if (constant) current.constants.push(constant);
      else current.members.push(member(line, current));
    } else {
      const { names, kind, text } = head(line);
      const path = `${packageName}.${names.join('.')}`;
      current = classes.get(path);
      if (current) continue;
      current = { kind, text, constants: [], members: [], inner: [] };
      classes.set(path, current);
      const outer = classes.get(path.slice(0, path.lastIndexOf('.')));
      if (outer) outer.inner.push(current);
      else current.packageName = packageName;
    }
  }

  const source = ({ text, kind, constants, members, inner }) =>
    [
      `${text} {`,
      ...(kind === 'enum' ? [`${constants.join(', ')};`] : []),
      ...members,
      ...inner.map(source),
      '}',
    ].join('\n');

  const write = (path, text) => {
    const file = join(folder, `${path.replaceAll('.', '/')}.java`);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  };
  for (const [path, outer] of classes)
    if (outer.packageName)
      write(path, `package ${outer.packageName};\n${source(outer)}\n`);
  for (const name of ['Nullable', 'NonNull'])
    write(
      `${NULLNESS}.${name}`,
      `package ${NULLNESS};\npublic @interface ${name} {}\n`,
    );
}
