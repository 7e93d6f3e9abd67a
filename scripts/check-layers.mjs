// Fails when an import runs up the layers, leaves the folder of the platform's
// doors, or closes a circle: among files, features, or the folders of a feature.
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
/** The feature that a file belongs to, and its folder there if it has one. */
function placeOf(path) {
  const [layer, feature, folder, file] = relative(source, path).split('/');
  if (layer !== 'features') return {};
  return { feature, folder: file && `${feature}/${folder}` };
}
const problems = [];
const graph = new Map();
/** Which feature, or folder of one, takes something from which others, and where. */
const orders = new Map();
function note(user, used, where) {
  if (!user || !used || user === used) return;
  if (!orders.has(user)) orders.set(user, new Map());
  orders.get(user).set(used, where);
}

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
    const [user, used] = [placeOf(file), placeOf(path)];
    note(user.feature, used.feature, where);
    if (user.feature === used.feature) note(user.folder, used.folder, where);
    // A type leaves nothing behind at run time, and a later import() closes no circle.
    if (!match[2] && !match[4]) imports.push(path);
  }
  graph.set(file, imports);
}

/** Calls `report` with each way that leads back to where it began. */
function findCircles(nodes, nextOf, report) {
  const done = new Set();
  function visit(node, trail) {
    const start = trail.indexOf(node);
    if (start >= 0) return report([...trail.slice(start), node]);
    if (done.has(node)) return;
    for (const next of nextOf(node)) visit(next, [...trail, node]);
    done.add(node);
  }
  for (const node of nodes) visit(node, []);
}

findCircles(
  files,
  (file) => graph.get(file) ?? [],
  (circle) =>
    problems.push(
      `circle: ${circle.map((file) => relative(source, file)).join(' → ')}`,
    ),
);
findCircles(
  orders.keys(),
  (place) => orders.get(place)?.keys() ?? [],
  (circle) => {
    const steps = circle
      .slice(1)
      .map((used, index) => orders.get(circle[index]).get(used));
    problems.push(
      `${circle.join(' → ')}: what they share belongs below them\n  ${steps.join('\n  ')}`,
    );
  },
);

if (problems.length > 0) {
  console.error([...new Set(problems)].join('\n'));
  process.exit(1);
}
