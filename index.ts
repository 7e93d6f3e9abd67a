import './src/startup/atScriptStart';
import 'expo-router/entry';
