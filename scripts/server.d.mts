import type { ChildProcess } from 'node:child_process';

export function startServer(args?: string[]): ChildProcess;
export function stopServer(server: ChildProcess): Promise<void>;
