/** What stands in a build because the environment said so, in one text. */
exports.buildSettings = () =>
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
    .sort()
    .join(' ');
