import type { PlainKey } from '../i18n/types';
import type { IconName } from '../theme/iconName';
import type { MessageType } from './records';

/** All that tells one kind of message from another outside its bubble. */
export type MessageKind = {
  /** What it is called; null for what has no name but only says something. */
  label: PlainKey<'preview'> | null;
  /** Stands before it in quotes and wherever else it is summed up; may be empty. */
  quoteMark: string;
  /** The same in the chat list, for those that have no icon there. */
  listMark: string;
  listIcon: IconName | null;
  /** The same in notifications. */
  notificationMark: string;
  /**
   * What a notification says once the message is here: what people wrote, or its
   * name. Null: no more than the sender lets others know before.
   */
  notificationSays: 'words' | 'name' | null;
  /** Its content is what people wrote, to be read wherever it is shown. */
  hasWords: boolean;
  /** Its content may begin with the tag of a topic: a GIF couldn't be read then. */
  takesTopic: boolean;
  canBeForwarded: boolean;
  /**
   * Where people can keep the file that comes with it: nowhere if they only see it.
   * Null: none comes.
   */
  file: 'gallery' | 'files' | 'nowhere' | null;
  /** The choice by which its file comes without a tap, before anybody looks. */
  fetchedAhead: 'always' | 'photos' | 'videos' | 'documents' | null;
  /** What opens only once. */
  viewOnce: 'image' | 'voice' | null;
  /** What a person reads when the phone couldn't keep it. */
  notSent: PlainKey<'chat'>;
};

const KINDS = {
  text: {
    label: null,
    quoteMark: '',
    listMark: '',
    listIcon: null,
    notificationMark: '',
    notificationSays: 'words',
    hasWords: true,
    takesTopic: true,
    canBeForwarded: true,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  image: {
    label: 'photo',
    quoteMark: '📷',
    listMark: '',
    listIcon: 'image-outline',
    notificationMark: '📷',
    notificationSays: 'words',
    hasWords: true,
    takesTopic: true,
    canBeForwarded: true,
    file: 'gallery',
    fetchedAhead: 'photos',
    viewOnce: null,
    notSent: 'photoFailed',
  },
  video: {
    label: 'video',
    quoteMark: '🎬',
    listMark: '',
    listIcon: 'videocam-outline',
    notificationMark: '🎥',
    notificationSays: 'words',
    hasWords: true,
    takesTopic: true,
    canBeForwarded: true,
    file: 'gallery',
    fetchedAhead: 'videos',
    viewOnce: null,
    notSent: 'videoFailed',
  },
  voice: {
    label: 'voiceMessage',
    quoteMark: '🎤',
    listMark: '',
    listIcon: 'mic-outline',
    notificationMark: '🎤',
    notificationSays: 'name',
    hasWords: false,
    takesTopic: false,
    canBeForwarded: true,
    file: 'files',
    fetchedAhead: 'always',
    viewOnce: null,
    notSent: 'notSent',
  },
  view_once_image: {
    label: 'viewOncePhoto',
    quoteMark: '📷',
    listMark: '',
    listIcon: null,
    notificationMark: '📷',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: 'nowhere',
    fetchedAhead: 'photos',
    viewOnce: 'image',
    notSent: 'photoFailed',
  },
  view_once_voice: {
    label: 'viewOnceVoice',
    quoteMark: '🎤',
    listMark: '',
    listIcon: null,
    notificationMark: '🎤',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: 'nowhere',
    fetchedAhead: 'always',
    viewOnce: 'voice',
    notSent: 'notSent',
  },
  document: {
    label: 'document',
    quoteMark: '📄',
    listMark: '',
    listIcon: 'document-text-outline',
    notificationMark: '📄',
    notificationSays: 'words',
    hasWords: false,
    takesTopic: true,
    canBeForwarded: true,
    file: 'files',
    fetchedAhead: 'documents',
    viewOnce: null,
    notSent: 'notSent',
  },
  location: {
    label: 'location',
    quoteMark: '📍',
    listMark: '',
    listIcon: 'location-outline',
    notificationMark: '📍',
    notificationSays: 'name',
    hasWords: false,
    takesTopic: false,
    canBeForwarded: true,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  poll: {
    label: 'poll',
    quoteMark: '',
    listMark: '📊',
    listIcon: null,
    notificationMark: '',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  event: {
    label: 'event',
    quoteMark: '',
    listMark: '📅',
    listIcon: null,
    notificationMark: '',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  checklist: {
    label: 'checklist',
    quoteMark: '',
    listMark: '✅',
    listIcon: null,
    notificationMark: '✅',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  game: {
    label: 'game',
    quoteMark: '',
    listMark: '🎮',
    listIcon: null,
    notificationMark: '🎮',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
  gif: {
    label: 'gif',
    quoteMark: '',
    listMark: '',
    listIcon: 'film-outline',
    notificationMark: '',
    notificationSays: 'name',
    hasWords: false,
    takesTopic: false,
    canBeForwarded: true,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'gifNotSent',
  },
  sticker: {
    label: 'sticker',
    quoteMark: '',
    listMark: '',
    listIcon: 'happy-outline',
    notificationMark: '',
    notificationSays: 'name',
    hasWords: false,
    takesTopic: false,
    canBeForwarded: true,
    file: 'nowhere',
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'stickerNotSent',
  },
  system: {
    label: null,
    quoteMark: '',
    listMark: '',
    listIcon: null,
    notificationMark: '',
    notificationSays: null,
    hasWords: false,
    takesTopic: false,
    canBeForwarded: false,
    file: null,
    fetchedAhead: null,
    viewOnce: null,
    notSent: 'notSent',
  },
} satisfies Record<MessageType, MessageKind>;

/**
 * Newer releases send kinds that this one doesn't know: of these it can say as
 * little as of a note of the system.
 */
export const kindOf = (type: string): MessageKind =>
  Object.hasOwn(KINDS, type) ? KINDS[type as MessageType] : KINDS.system;

export const typesWhere = (
  isMeant: (kind: MessageKind) => boolean,
): MessageType[] =>
  // Its keys are all types and nothing else.
  (Object.keys(KINDS) as MessageType[]).filter((type) => isMeant(KINDS[type]));
