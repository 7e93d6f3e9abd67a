// First: others load their texts with it.
import '../platform/scriptLoader.web';
import '../platform/sharedContent';
import { boot } from './boot';
import { startPath } from './incomingLinks';

// Before the router looks.
if (location.pathname === '/') history.replaceState(null, '', startPath());
// What it waits for happens beside the script, which keeps the page busy from here on.
void boot();
