import { answerOf } from '../../services/serverAnswer';
import { supabase } from '../../services/supabase';

/** Somebody has reported an account, a chat or a message. */
export type AdminReport = {
  id: string;
  reason: string;
  details: string | null;
  messageText: string | null;
  createdAt: string;
  reporterUsername: string | null;
  targetUserId: string | null;
  targetUsername: string | null;
  targetName: string | null;
  /** All reports there ever were of this account. */
  targetReportCount: number;
};

/** What went wrong on a phone. */
export type AdminErrorReport = {
  id: string;
  username: string | null;
  message: string;
  stack: string;
  screen: string | null;
  appVersion: string | null;
  platform: string | null;
  /** It ended the application. */
  fatal: boolean;
  createdAt: string;
};

/** How one phone found a call. */
export type CallQualityRecord = {
  id: string;
  createdAt: string;
  username: string | null;
  callType: string;
  direction: string;
  durationSeconds: number;
  avgRttMs: number | null;
  avgLossPct: number;
  jitterMs: number | null;
  /** Share of its time, in per cent. */
  poorPct: number;
  reconnects: number;
  videoFreezes: number;
  avgFps: number | null;
  avgHeight: number | null;
  relayed: boolean;
  network: string | null;
  appVersion: string | null;
  rating: number | null;
  issues: string[];
};

export type CallQualitySummary = {
  calls: number;
  videoCalls: number;
  avgRating: number | null;
  ratings: number;
  poorCalls: number;
  avgRttMs: number | null;
  avgLossPct: number | null;
  freezeCalls: number;
  relayedCalls: number;
  /** The newest first. */
  recent: CallQualityRecord[];
};

/** Large and exact numbers may come as text. */
type Numeric = number | string | null | undefined;
type Text = string | null;

const count = (value: Numeric): number => Number(value ?? 0);
const optional = (value: Numeric): number | null =>
  value === null || value === undefined || value === '' ? null : Number(value);

type ReportRow = {
  id: string;
  reason: string;
  details: Text;
  message_text: Text;
  created_at: string;
  reporter_username: Text;
  target_user_id: Text;
  target_username: Text;
  target_name: Text;
  target_report_count?: Numeric;
};

/** Those that nobody has dealt with. */
export async function listOpenReports(): Promise<AdminReport[]> {
  const answer = await supabase.rpc('admin_list_reports');
  const rows = (answerOf(answer) ?? []) as ReportRow[];
  return rows.map((row) => ({
    id: row.id,
    reason: row.reason,
    details: row.details,
    messageText: row.message_text,
    createdAt: row.created_at,
    reporterUsername: row.reporter_username,
    targetUserId: row.target_user_id,
    targetUsername: row.target_username,
    targetName: row.target_name,
    targetReportCount: count(row.target_report_count),
  }));
}

export async function resolveReport(
  reportId: string,
  action: 'resolved' | 'dismissed',
): Promise<void> {
  const values = { report_id: reportId, action };
  answerOf(await supabase.rpc('admin_resolve_report', values));
}

/** Signs somebody out everywhere and keeps them out. */
export async function banUser(userId: string): Promise<void> {
  answerOf(await supabase.rpc('admin_ban_user', { target: userId }));
}

type ErrorRow = {
  id: string;
  username: Text;
  message: Text;
  stack: Text;
  screen: Text;
  app_version: Text;
  platform: Text;
  fatal?: boolean | null;
  created_at: string;
};

/** The newest first. */
export async function listRecentErrors(
  maxRows = 100,
): Promise<AdminErrorReport[]> {
  const answer = await supabase.rpc('admin_list_errors', { max_rows: maxRows });
  const rows = (answerOf(answer) ?? []) as ErrorRow[];
  return rows.map((row) => ({
    id: row.id,
    username: row.username,
    message: row.message ?? '',
    stack: row.stack ?? '',
    screen: row.screen,
    appVersion: row.app_version,
    platform: row.platform,
    fatal: Boolean(row.fatal),
    createdAt: row.created_at,
  }));
}

type CallRow = {
  id: string;
  created_at: string;
  username: Text;
  call_type: string;
  direction: string;
  duration_seconds?: Numeric;
  avg_rtt_ms?: Numeric;
  avg_loss_pct?: Numeric;
  jitter_ms?: Numeric;
  poor_pct?: Numeric;
  reconnects?: Numeric;
  video_freezes?: Numeric;
  avg_fps?: Numeric;
  avg_height?: Numeric;
  relayed?: boolean | null;
  network: Text;
  app_version: Text;
  rating?: Numeric;
  issues?: unknown;
};

type SummaryRow = {
  calls?: Numeric;
  video_calls?: Numeric;
  avg_rating?: Numeric;
  ratings?: Numeric;
  poor_calls?: Numeric;
  avg_rtt_ms?: Numeric;
  avg_loss_pct?: Numeric;
  freeze_calls?: Numeric;
  relayed_calls?: Numeric;
  recent?: CallRow[] | null;
};

/** Of the last days. */
export async function getCallQuality(days = 7): Promise<CallQualitySummary> {
  const answer = await supabase.rpc('admin_call_quality', {
    period_days: days,
  });
  const row = (answerOf(answer) ?? {}) as SummaryRow;
  return {
    calls: count(row.calls),
    videoCalls: count(row.video_calls),
    avgRating: optional(row.avg_rating),
    ratings: count(row.ratings),
    poorCalls: count(row.poor_calls),
    avgRttMs: optional(row.avg_rtt_ms),
    avgLossPct: optional(row.avg_loss_pct),
    freezeCalls: count(row.freeze_calls),
    relayedCalls: count(row.relayed_calls),
    recent: (row.recent ?? []).map(readCall),
  };
}

const readCall = (row: CallRow): CallQualityRecord => ({
  id: row.id,
  createdAt: row.created_at,
  username: row.username,
  callType: row.call_type,
  direction: row.direction,
  durationSeconds: count(row.duration_seconds),
  avgRttMs: optional(row.avg_rtt_ms),
  avgLossPct: count(row.avg_loss_pct),
  jitterMs: optional(row.jitter_ms),
  poorPct: count(row.poor_pct),
  reconnects: count(row.reconnects),
  videoFreezes: count(row.video_freezes),
  avgFps: optional(row.avg_fps),
  avgHeight: optional(row.avg_height),
  relayed: Boolean(row.relayed),
  network: row.network,
  appVersion: row.app_version,
  rating: optional(row.rating),
  issues: Array.isArray(row.issues) ? row.issues.map(String) : [],
});
