import type { Hearts, Status, StatusViewer } from './status';

/** What this phone has shown. Never fails. */
export const markStatusSeen: (statusId: string) => Promise<void> = async () =>
  undefined;

/** Tells the author. Never fails. */
export const recordStatusView: (statusId: string) => Promise<void> = async () =>
  undefined;

/** By status; those without a heart are left out. Never fails. */
export const getStatusReactions: (
  statusIds: string[],
) => Promise<Map<string, Hearts>> = async () => new Map();

/** Who gave the status a heart. Never fails. */
export const getStatusLikers: (
  statusId: string,
) => Promise<Set<string>> = async () => new Set();

/** Whether the heart is there now. */
export const toggleStatusReaction: (
  statusId: string,
  isLiked: boolean,
) => Promise<boolean> = async (_, isLiked) => !isLiked;

/** The latest first. */
export const getStatusViewers: (
  statusId: string,
) => Promise<StatusViewer[]> = async () => [];

export const deleteStatus: (
  status: Pick<Status, 'id' | 'mediaPath'>,
) => Promise<void> = async () => undefined;
