// The browser that scenarios run in, with fonts for Arabic and emoji.
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';

import { canInstall, install } from './debian.mjs';
import { StepError } from './steps.mjs';

const names = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];
const debianPackages = [
  'chromium',
  'fonts-noto-color-emoji',
  'fonts-noto-core',
];
const macBrowser =
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';

function installed() {
  if (process.env.BROWSER_PATH) return process.env.BROWSER_PATH;
  if (existsSync(macBrowser)) return macBrowser;
  for (const name of names)
    try {
      return execFileSync('which', [name], { encoding: 'utf8' }).trim();
    } catch {
      // the next name
    }
  return undefined;
}

/** Without these, Arabic and emoji are empty boxes. */
function fontsMissing() {
  if (process.platform !== 'linux') return false;
  try {
    const fonts = execFileSync('fc-list', [':', 'family'], {
      encoding: 'utf8',
    });
    return (
      !/Noto Color Emoji/.test(fonts) || !/Noto (Sans|Naskh) Arabic/.test(fonts)
    );
  } catch {
    return true;
  }
}

/** The path of a browser; installs it with its fonts where Debian's tools can. */
export async function findBrowser() {
  const browser = installed();
  if (browser && !fontsMissing()) return browser;
  if (!canInstall()) {
    if (browser) return browser;
    throw new StepError(
      'The scenarios need Chromium. Install it, or name it in BROWSER_PATH, and run the command again.\n' +
        `On Debian: sudo apt-get install ${debianPackages.join(' ')}`,
    );
  }
  await install('browser and fonts', debianPackages);
  return installed();
}
