// Modules are minified one by one. With the same short names and quotes in all of
// them they look alike, and what a browser is sent, compressed, gets smaller.
const minify = require('metro-minify-terser');

// Without those that the bundler gives to what each module is handed.
const letters = 'tnoslcuphfvybxwkqjzETNRIOASLCUPDHFMGVYBXWKQJZ$_';

/** t, n, … _, tt, nt, … */
function get(count) {
  const letter = letters[count % letters.length];
  const rest = Math.floor(count / letters.length);
  return rest === 0 ? letter : letter + get(rest - 1);
}

module.exports = (module) => {
  const { mangle, output, ...config } = module.config;
  return minify({
    ...module,
    config: {
      ...config,
      mangle: { ...mangle, nth_identifier: { get } },
      output: { ...output, quote_style: 0 },
    },
  });
};
