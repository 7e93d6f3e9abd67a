const { existsSync } = require('fs');
const { join } = require('path');

const GOOGLE_SERVICES = 'google-services.json';
const CERTIFICATE = 'updates/certificate.pem';

/** Phones run only what was signed with the key of this certificate. */
const updates = (url) => ({
  runtimeVersion: { policy: 'fingerprint' },
  updates: {
    url,
    // The application looks for them itself.
    checkAutomatically: 'ON_ERROR_RECOVERY',
    // Test phones ask for another channel: they can change only what is named here.
    requestHeaders: {
      'expo-channel-name': process.env.UPDATES_CHANNEL || 'production',
    },
    codeSigningCertificate: `./${CERTIFICATE}`,
    codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
  },
});

/**
 * Adds what each deployment has of its own. Without the one file no notifications
 * come, without the other no updates.
 */
module.exports = ({ config, projectRoot }) => {
  const has = (file) => existsSync(join(projectRoot, file));
  const address = process.env.UPDATES_URL;
  if (address && !has(CERTIFICATE))
    console.warn(`No updates will come: ${CERTIFICATE} is missing.`);
  return {
    ...config,
    ...(address && has(CERTIFICATE) && updates(address)),
    android: {
      ...config.android,
      ...(has(GOOGLE_SERVICES) && {
        googleServicesFile: `./${GOOGLE_SERVICES}`,
      }),
    },
    extra: { eas: { projectId: process.env.PUSH_PROJECT_ID } },
  };
};
