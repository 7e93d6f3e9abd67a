import { answerOf } from '../../services/serverAnswer';
import { signedInUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';

const LONGEST_TEXT = 4_000;

export type ReportReason =
  'spam' | 'harassment' | 'impersonation' | 'illegal' | 'other';

export type SafetyIssue = {
  reason: ReportReason;
  /** One of the three is needed. */
  reportedUserId?: string;
  conversationId?: string;
  messageId?: string;
  details?: string;
  /** What the message says: the server has only its sealed form. */
  messageText?: string;
};

/** Tells the moderators; nobody else ever reads it. */
export async function reportSafetyIssue(issue: SafetyIssue): Promise<void> {
  const { reportedUserId, conversationId, messageId } = issue;
  if (!reportedUserId && !conversationId && !messageId)
    throw new Error('Choose an account, conversation, or message to report.');
  const reporter = signedInUserId();
  if (reporter === null) throw new Error('Authentication required.');
  answerOf(
    await supabase.from('user_reports').insert({
      reporter_id: reporter,
      reported_user_id: reportedUserId ?? null,
      conversation_id: conversationId ?? null,
      message_id: messageId ?? null,
      reason: issue.reason,
      details: issue.details?.trim() || null,
      ...(issue.messageText && { message_text: beginning(issue.messageText) }),
    }),
  );
}

/** Half an emoji at the end would make the server refuse all of it. */
const beginning = (text: string): string =>
  text.slice(0, LONGEST_TEXT).replace(/[\ud800-\udbff]$/, '');
