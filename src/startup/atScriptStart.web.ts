import '../platform/sharedContent';
import { startPath } from './incomingLinks';

// Before the router looks.
if (location.pathname === '/') history.replaceState(null, '', startPath());
