import UIManager from 'react-native-web/dist/exports/UIManager';
import type { View } from 'react-native';

type Measures = Pick<View, 'measure' | 'measureInWindow' | 'measureLayout'>;

/** On all elements at once, where the package gives each of them its own. */
const measures: Measures & ThisType<Element> = {
  measure(tell) {
    UIManager.measure(this, tell as never);
  },
  measureInWindow(tell) {
    UIManager.measureInWindow(this, tell as never);
  },
  measureLayout(ancestor, tell, onFail) {
    UIManager.measureLayout(this, ancestor as never, onFail, tell as never);
  },
};
Object.assign(HTMLElement.prototype, measures);

/** The reference through which the package would do it. */
const usePlatformMethods = () => null;

export default usePlatformMethods;
