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

const VERSION = /^(\d+)\.(\d\d?)\.(\d\d?)(?:-beta\.([1-8]?\d))?$/;

/**
 * Phones and shops take only a package whose number is larger than that of the
 * last one. A version comes after its betas.
 */
function versionCode(version) {
  const parts = VERSION.exec(version);
  if (!parts)
    throw new Error(
      `Write the version as 1.3.0 or 1.3.0-beta.1, not as ${version}.`,
    );
  const [, major, minor, patch, beta = 99] = parts;
  return [major, minor, patch, beta].reduce(
    (code, part) => code * 100 + Number(part),
    0,
  );
}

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
      versionCode: versionCode(config.version),
      ...(has(GOOGLE_SERVICES) && {
        googleServicesFile: `./${GOOGLE_SERVICES}`,
      }),
    },
    extra: { eas: { projectId: process.env.PUSH_PROJECT_ID } },
  };
};
