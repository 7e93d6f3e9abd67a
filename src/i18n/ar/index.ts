import { backup } from './backup';
import { calls } from './calls';
import { chats } from './chats';
import { conversation } from './conversation';
import { general } from './general';
import { groups } from './groups';
import { media } from './media';
import { messages } from './messages';
import { people } from './people';
import { settings } from './settings';
import { signIn } from './signIn';
import { status } from './status';
import { tasks } from './tasks';

export const ar = {
  ...general,
  ...signIn,
  ...chats,
  ...conversation,
  ...messages,
  ...media,
  ...people,
  ...groups,
  ...calls,
  ...status,
  ...tasks,
  ...settings,
  ...backup,
};
