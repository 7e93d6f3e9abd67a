/** Loads what stands in files of its own, such as the Arabic texts. */
import 'expo';
