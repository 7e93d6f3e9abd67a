import { SessionKeyService } from '../../crypto/SessionKeyService';
import { type PushRecord, pushRecordsOf } from '../../services/pushRecords';
import { restoreAttachments } from '../../sync/mediaRestore';
import { id } from '../../utils/rowShape';

function listOf(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value.split(',');
  }
}

/** As a list, as its JSON, or with commas between them. */
function fileIdsOf({ kind, attachmentIds }: PushRecord): string[] {
  const ids = kind === 'media_request' ? listOf(attachmentIds) : null;
  if (!Array.isArray(ids)) return [];
  const found = ids.flatMap((one) => id(String(one).trim()) ?? []);
  return [...new Set(found)];
}

/** What others' phones or the server need from this one, if the push asks for it. */
export async function answerRequest(push: unknown): Promise<void> {
  const records = pushRecordsOf(push);
  for (const { kind, conversationId } of records)
    if (kind === 'key_request' && conversationId)
      return SessionKeyService.provisionConversation(conversationId);
  const files = records.map(fileIdsOf).find((ids) => ids.length > 0);
  if (files) await restoreAttachments(files);
}
