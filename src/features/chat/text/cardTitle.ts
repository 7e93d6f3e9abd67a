import type { Message } from '../../../database/records';
import {
  readChecklistContent,
  readEventContent,
  readPollContent,
} from '../../productivity/itemContents';

/** What people called a poll, an event or a list; empty for anything else. */
export function cardTitle({ messageType, content }: Message): string {
  switch (messageType) {
    case 'poll':
      return readPollContent(content).question;
    case 'event':
      return readEventContent(content).title;
    case 'checklist':
      return readChecklistContent(content).title;
    default:
      return '';
  }
}
