// Leaves out what Google Play takes only from alarm clocks and calendars. The
// settings stay the same, so one update fits this package and all others.
const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins');

module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    if (process.env.FOR_GOOGLE_PLAY)
      AndroidConfig.Permissions.removePermissions(project.modResults, [
        'android.permission.USE_EXACT_ALARM',
      ]);
    return project;
  });
