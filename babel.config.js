module.exports = (api) => {
  const isForBrowser = api.caller((caller) => caller?.platform === 'web');
  if (!isForBrowser) return { presets: ['babel-preset-expo'] };
  // Animations there run in the page itself: without this setting the source of
  // each would be in the script twice.
  const worklets = [
    'react-native-worklets/plugin',
    { omitNativeOnlyData: true },
  ];
  const preset = ['babel-preset-expo', { worklets: false, reanimated: false }];
  return { presets: [preset], plugins: [worklets] };
};
