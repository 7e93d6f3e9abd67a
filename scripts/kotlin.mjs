// Checks the types of the native modules' Kotlin, and runs the tests of what knows
// nothing of Android. It needs no Android SDK: the list of Android's signatures takes
// its place, and modules/declarations says what the modules call of other packages.
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { writeJavaSources } from './android-signatures.mjs';
import { canInstall, install } from './debian.mjs';
import { cache, keepBuilt, root, run, step } from './steps.mjs';

const signatures = join(cache, 'android-signatures.txt');
const SOURCE_PACKAGE = 'android-platform-frameworks-base';
const ATTEMPTS = 4;

/** Debian's packages by the programs that are needed of them. */
const programs = { java: 'default-jre-headless', xz: 'xz-utils' };

function missingPackages() {
  const paths = process.env.PATH.split(delimiter);
  return Object.entries(programs)
    .filter(([name]) => !paths.some((path) => existsSync(join(path, name))))
    .map(([, debianPackage]) => debianPackage);
}

/** From the sources that Debian keeps, through the mirror that this machine uses. */
async function fetchSignatures() {
  const folder = join(cache, 'apt');
  rmSync(folder, { recursive: true, force: true });
  for (const name of ['state/lists/partial', 'archives/partial'])
    mkdirSync(join(folder, name), { recursive: true });

  const format = ['indextargets', '--format', '$(REPO_URI)'];
  const mirrors = (await run('apt-get', format)).split('\n');
  const mirror = mirrors.find((address) => /\/debian\/?$/.test(address));
  if (!mirror) throw new Error('No mirror of Debian is set up.');
  const key = '/usr/share/keyrings/debian-archive-keyring.gpg';
  const list = join(folder, 'sources.list');
  writeFileSync(list, `deb-src [signed-by=${key}] ${mirror} trixie main\n`);

  const apt = (...words) =>
    run(
      'apt-get',
      [
        ...['-o', `Dir::Etc::SourceList=${list}`],
        ...['-o', 'Dir::Etc::SourceParts=/dev/null'],
        ...['-o', 'APT::Update::Error-Mode=any'],
        ...['-o', `Dir::State=${join(folder, 'state')}`],
        ...['-o', `Dir::Cache=${folder}`],
        ...words,
      ],
      { cwd: folder, advice: 'Check the network and run the command again.' },
    );
  await apt('update');
  const fetched = await apt('source', '--download-only', SOURCE_PACKAGE).then(
    () => undefined,
    (error) => error,
  );
  // Some mirrors lack the small files beside the one with the sources.
  const archive = readdirSync(folder).find((name) => /\.orig\.tar/.test(name));
  if (!archive) throw fetched;
  const wanted = './core/api/current.txt';
  await run('tar', ['-xf', archive, wanted], { cwd: folder });
  renameSync(join(folder, wanted), signatures);
  rmSync(folder, { recursive: true });
}

async function fetchPatiently() {
  for (let attempt = 1; ; attempt += 1)
    try {
      return await fetchSignatures();
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
      await sleep(attempt * 3_000);
    }
}

const filesBelow = (folder, ending) =>
  readdirSync(join(root, folder), { recursive: true })
    .filter((name) => name.endsWith(ending))
    .map((name) => join(folder, name));

/** Gradle takes the compiler that React Native names. */
function languageVersion() {
  const versions = 'node_modules/react-native/gradle/libs.versions.toml';
  const text = readFileSync(join(root, versions), 'utf8');
  return /^kotlin = "(\d+\.\d+)/m.exec(text)[1];
}

async function compile(folder) {
  const declared = join(cache, 'android');
  rmSync(declared, { recursive: true, force: true });
  const lists = [signatures, ...filesBelow('modules', '.txt')];
  const texts = lists.map((list) => readFileSync(list, 'utf8'));
  writeJavaSources(texts.join('\n'), declared);
  const compiler = 'node_modules/kotlin-compiler';
  await run('bash', [
    `${compiler}/bin/kotlinc`,
    `-Xjava-source-roots=${declared}`,
    ...['-language-version', languageVersion(), '-nowarn'],
    ...['-classpath', `${compiler}/lib/kotlinx-coroutines-core-jvm.jar`],
    ...['-d', folder],
    ...filesBelow('modules', '.kt'),
  ]);
}

/** Each has a main function, which fails where something is wrong. */
async function runTests(folder) {
  const library = 'node_modules/kotlin-compiler/lib/kotlin-stdlib.jar';
  for (const file of filesBelow('modules', 'Test.kt')) {
    const [, name] = /java\/(.+)\.kt$/.exec(file);
    const classPath = [folder, library].join(delimiter);
    await run('java', ['-cp', classPath, `${name.replaceAll('/', '.')}Kt`]);
  }
}

export async function checkKotlin() {
  const missing = missingPackages();
  const needsSignatures = !existsSync(signatures);
  if ((missing.length > 0 || needsSignatures) && !canInstall()) {
    console.log('– types of the Kotlin left out: that needs Debian, as root');
    return;
  }
  if (missing.length > 0) await install(missing.join(' and '), missing);
  if (needsSignatures)
    try {
      await step("Android's signatures fetched", fetchPatiently);
    } catch (error) {
      // A mirror that is down says nothing of the code.
      console.log(`– types of the Kotlin left out: ${error.message}`);
      return;
    }
  await keepBuilt(
    'kotlin',
    ['modules', 'scripts/android-signatures.mjs', 'package-lock.json'],
    async (folder) => {
      await step('types of the Kotlin', () => compile(folder));
      await step('tests of the Kotlin', () => runTests(folder));
    },
  );
}
