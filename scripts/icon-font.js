/* global __dirname */
// The icon font holds over a thousand drawings. A build gets a copy with those
// that the application names.
const {
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} = require('node:fs');
const { join } = require('node:path');
const subsetFont = require('subset-font');

const vendor = '@expo/vector-icons/build/vendor/react-native-vector-icons';
const folder = join(__dirname, '../dist/icons');

/** Every quoted word in the sources that is an icon's name. */
function namedIcons(glyphs) {
  const names = new Set();
  for (const file of readdirSync(join(__dirname, '../src'), {
    recursive: true,
  })) {
    if (!/\.tsx?$/.test(file)) continue;
    const text = readFileSync(join(__dirname, '../src', file), 'utf8');
    for (const [, word] of text.matchAll(/['"]([a-z\d-]+)['"]/g)) {
      if (!Object.hasOwn(glyphs, word)) continue;
      names.add(word);
      // Drawn in its place where people read from right to left.
      names.add(word.replace('-back', '-forward'));
      names.add(word.replace('-forward', '-back'));
      names.add(word.replace('-undo', '-redo'));
      names.add(word.replace('-redo', '-undo'));
    }
  }
  return [...names].filter((name) => Object.hasOwn(glyphs, name)).sort();
}

/** Answers the files that take the places of the package's own. */
async function makeIconFont() {
  const all = require(`${vendor}/glyphmaps/Ionicons.json`);
  const names = namedIcons(all);
  const glyphs = Object.fromEntries(names.map((name) => [name, all[name]]));
  const font = await subsetFont(
    readFileSync(require.resolve(`${vendor}/Fonts/Ionicons.ttf`)),
    String.fromCodePoint(...Object.values(glyphs)),
    { targetFormat: 'sfnt' },
  );
  const files = {
    font: join(folder, 'Ionicons.ttf'),
    glyphs: join(folder, 'Ionicons.json'),
  };
  mkdirSync(folder, { recursive: true });
  writeFileSync(files.font, font);
  writeFileSync(files.glyphs, JSON.stringify(glyphs));
  return files;
}

module.exports = { makeIconFont };
