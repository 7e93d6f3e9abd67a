import Module from 'node:module';

// Packages in CommonJS ask for react-native themselves, past the alias.
type Resolve = (id: string, ...rest: unknown[]) => string;
const loader = Module as unknown as { _resolveFilename: Resolve };
const resolve = loader._resolveFilename;
loader._resolveFilename = (id, ...rest) =>
  resolve(id === 'react-native' ? 'react-native-web' : id, ...rest);
