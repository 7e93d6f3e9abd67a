// Lets the Android application find those that show maps.
const { withAndroidManifest } = require('expo/config-plugins');

const MAPS = {
  action: [{ $: { 'android:name': 'android.intent.action.VIEW' } }],
  data: [{ $: { 'android:scheme': 'geo' } }],
};

module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { manifest } = project.modResults;
    manifest.queries = [...(manifest.queries ?? []), { intent: [MAPS] }];
    return project;
  });
