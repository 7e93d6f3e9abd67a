// Lets Gradle make packages that are fit for others.
const {
  AndroidConfig,
  withAppBuildGradle,
  withGradleProperties,
} = require('expo/config-plugins');

// In the template it is a key that everybody has: anybody could make an update
// that reads all chats. Without one, phones refuse the package.
const TEMPLATE_KEY =
  /(buildTypes \{.+?release \{.+?\n) *signingConfig signingConfigs\.debug\n/s;

const withoutKey = (config) =>
  withAppBuildGradle(config, (project) => {
    const gradle = project.modResults;
    gradle.contents = gradle.contents.replace(TEMPLATE_KEY, '$1');
    return project;
  });

// Release builds can break off with the template's 512 MB for classes.
const withMemory = (config) =>
  withGradleProperties(config, (project) => {
    AndroidConfig.BuildProperties.updateAndroidBuildProperty(
      project.modResults,
      'org.gradle.jvmargs',
      '-Xmx2048m -XX:MaxMetaspaceSize=1024m',
    );
    return project;
  });

module.exports = (config) => withMemory(withoutKey(config));
