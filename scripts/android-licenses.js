// Puts the licences of the packages into the generated Android application.
const { cpSync } = require('node:fs');
const { join } = require('node:path');
const { withDangerousMod } = require('expo/config-plugins');

module.exports = (config) =>
  withDangerousMod(config, [
    'android',
    async (project) => {
      const { collectLicenses } = await import('./steps.mjs');
      const folder = project.modRequest.platformProjectRoot;
      cpSync(await collectLicenses(), join(folder, 'app/src/main/assets'), {
        recursive: true,
      });
      return project;
    },
  ]);
