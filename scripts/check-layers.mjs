// Fails when an import runs up the layers, leaves the folder of the platform's
// doors, or closes a circle, or when two features import each other.
import { readdirSync, readFileSync, existsSync, statSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const source = fileURLToPath(new URL('../src', import.meta.url));

const layers = [
  ['app'],
  ['startup'],
  ['features'],
  ['calls'],
  ['components'],
  ['messages'],
  ['sync'],
  ['media'],
  ['crypto'],
  ['database'],
  ['services'],
  ['theme', 'store', 'i18n', 'utils'],
  ['modules'],
  ['platform'],
];
const levelOf = new Map(
  layers.flatMap((names, level) => names.map((name) => [name, level])),
);

/** Packages that draw or carry logic; everything else native belongs to platform/. */
const interfacePackages =
  /^(expo-router|expo-image|expo-linear-gradient|expo-status-bar|@expo\/vector-icons|@expo-google-fonts\/|react-native-(gesture-handler|reanimated|svg|safe-area-context|screens|keyboard-controller|tab-view|web|worklets)|@react-native-community\/datetimepicker)/;
const nativePackage =
  /^(expo($|-)|@expo\/|react-native-|@react-native-|libsodium)/;

function filesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return filesBelow(path);
    return /\.tsx?$/.test(entry.name) ? [path] : [];
  });
}

const endings = ['', '.ts', '.tsx', '.types.ts', '/index.ts', '/index.tsx'];
function target(from, name) {
  const base = resolve(dirname(from), name);
  return endings
    .map((ending) => base + ending)
    .find((path) => existsSync(path) && statSync(path).isFile());
}

const files = filesBelow(source);
const folderOf = (path) => relative(source, path).split('/')[0];
const featureOf = (path) => {
  const [layer, feature] = relative(source, path).split('/');
  return layer === 'features' ? feature : undefined;
};
const problems = [];
const graph = new Map();
/** Which feature takes something from which other, and one place where it does. */
const amongFeatures = new Map();

for (const file of files) {
  const test = /(\.test|\/bench)\.tsx?$/.test(file);
  const text = readFileSync(file, 'utf8');
  const imports = [];
  const pattern =
    /(?:^|\n)\s*(import|export)\s+(type\s)?(?:[^'";]*?\sfrom\s+)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]\s*\)/g;
  for (const match of text.matchAll(pattern)) {
    const name = match[3] ?? match[4];
    const where = `${relative(source, file)} imports ${name}`;
    if (!name.startsWith('.')) {
      if (
        folderOf(file) !== 'platform' &&
        !test &&
        nativePackage.test(name) &&
        !interfacePackages.test(name)
      )
        problems.push(`${where}: device work belongs to platform/`);
      continue;
    }
    const path = target(file, name);
    if (!path || !path.startsWith(source) || test) continue;
    const from = levelOf.get(folderOf(file));
    const to = levelOf.get(folderOf(path));
    if (from === undefined)
      problems.push(`${relative(source, file)}: unknown layer`);
    else if (to < from) problems.push(`${where}: up the layers`);
    const [user, used] = [featureOf(file), featureOf(path)];
    if (user && used && user !== used)
      amongFeatures.set(`${user} ${used}`, where);
    // A type leaves nothing behind at run time, and a later import() closes no circle.
    if (!match[2] && !match[4]) imports.push(path);
  }
  graph.set(file, imports);
}

for (const [pair, where] of amongFeatures) {
  const back = amongFeatures.get(pair.split(' ').reverse().join(' '));
  if (back)
    problems.push(
      `${where}, while ${back}: what both need belongs below features/`,
    );
}

const done = new Set();
function visit(file, trail) {
  const start = trail.indexOf(file);
  if (start >= 0) {
    const circle = [...trail.slice(start), file];
    problems.push(
      `circle: ${circle.map((f) => relative(source, f)).join(' → ')}`,
    );
    return;
  }
  if (done.has(file)) return;
  for (const next of graph.get(file) ?? []) visit(next, [...trail, file]);
  done.add(file);
}
for (const file of files) visit(file, []);

if (problems.length > 0) {
  console.error([...new Set(problems)].join('\n'));
  process.exit(1);
}
