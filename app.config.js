const { existsSync } = require('fs');
const { join } = require('path');

const GOOGLE_SERVICES = 'google-services.json';

/** Adds what each deployment has of its own. Without it no notifications come. */
module.exports = ({ config, projectRoot }) => ({
  ...config,
  android: {
    ...config.android,
    ...(existsSync(join(projectRoot, GOOGLE_SERVICES)) && {
      googleServicesFile: `./${GOOGLE_SERVICES}`,
    }),
  },
  extra: { eas: { projectId: process.env.PUSH_PROJECT_ID } },
});
