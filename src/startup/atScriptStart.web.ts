// First: others load their texts with it.
import '../platform/scriptLoader.web';
import { isReloadedNow } from '../platform/reloadNote.web';
import '../platform/sharedContent';
import { boot } from './boot';
import { isSeenByOthers, startPath } from './incomingLinks';

// Before the router looks. Another site may have led here.
const { pathname } = location;
if (pathname === '/' || (isSeenByOthers(pathname) && !isReloadedNow()))
  history.replaceState(null, '', startPath());
// What it waits for happens beside the script, which keeps the page busy from here on.
void boot();
