import type { IncomingHttpHeaders } from 'node:http';

export function isWelcome(headers: IncomingHttpHeaders): boolean;
