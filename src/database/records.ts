export type MessageType =
  | 'text'
  | 'image'
  | 'video'
  | 'voice'
  | 'view_once_image'
  | 'view_once_voice'
  | 'document'
  | 'location'
  | 'poll'
  | 'event'
  | 'checklist'
  | 'game'
  | 'gif'
  | 'sticker'
  | 'system';

export type SyncStatus = 'sending' | 'sent' | 'delivered' | 'read' | 'failed';

export type Message = {
  /** The client message id until the server has the message, then its id. */
  id: string;
  clientMessageId: string;
  conversationId: string;
  senderId: string;
  messageType: MessageType;
  /** Opened for display. */
  content: string | null;
  encryptionVersion: number;
  keyEpoch: number;
  replyToMessageId: string | null;
  editedAt: string | null;
  deletedAt: string | null;
  expiresAt: string | null;
  createdAt: string;
  syncStatus: SyncStatus;
  /** Why it failed or is held back, to show; null for all others. */
  refusal: string | null;
  /** This phone's own marks, like the star: never sent, never received. */
  pinnedAt: string | null;
  starred: boolean;
  /** The document that brings a chat of another application, once its file is known. */
  bringsHistory?: boolean;
  /** Only on messages that came from a chat of another application. */
  imported?: {
    source: 'whatsapp';
    /** As that application called them; empty for its own notices. */
    author: string;
    /** The name of who moved it here; only on what is younger than the chat. */
    broughtBy?: string;
  };
};

export type ConversationKind = 'direct' | 'group';

/** Whether the user is still in a chat that this phone holds. */
export type Membership = 'in' | 'left' | 'removed';

export type GroupRole = 'owner' | 'admin' | 'member';

export type GroupMember = {
  userId: string;
  role: GroupRole;
  username: string;
  /** As the user saved it, else as the person wrote it. */
  displayName: string;
  /** As stored: `Avatar` finds the picture. */
  avatarUrl: string | null;
};

export type Conversation = {
  id: string;
  kind: ConversationKind;
  title: string | null;
  avatarUrl: string | null;
  description: string | null;
  createdBy: string;
  adminsOnlySend: boolean;
  /** Lifetime of new messages; null when off. */
  disappearingSeconds: number | null;
  /** 0 when off. */
  slowModeSeconds: number;
  encryptionVersion: number;
  currentEpoch: number;
  createdAt: string;
  updatedAt: string;
  /** The other person of a direct chat. */
  peerUserId: string | null;
};

/** A row of the chat list. */
export type ConversationPreview = {
  id: string;
  kind: ConversationKind;
  title: string;
  /** A direct chat whose other person has no name here yet. */
  titlePending: boolean;
  peerUserId: string | null;
  avatarUrl: string | null;
  encryptionVersion: number;
  updatedAt: string;
  /** Below pinned chats, the newest stands first. */
  sortedAt: string;
  lastMessageAt: string | null;
  lastMessageType: MessageType | null;
  lastContent: string | null;
  /** The text can't be opened on this phone. */
  lastContentLocked: boolean;
  lastSyncStatus: SyncStatus | null;
  lastSenderId: string | null;
  lastSenderName: string | null;
  isLastOwn: boolean;
  fileName: string | null;
  unreadCount: number;
  pinnedAt: string | null;
  archivedAt: string | null;
  mutedUntil: string | null;
  draft: string | null;
  /** Something was said there, and neither sent nor deleted yet. */
  hasRecording: boolean;
  membership: Membership;
};

export type Attachment = {
  id: string;
  /** The client message id until the message has the server's. */
  messageId: string;
  conversationId: string;
  storageBucket: string;
  /** Empty until an upload has made one. */
  storagePath: string;
  mimeType: string;
  /** Of the plain file. */
  byteSize: number;
  durationMs: number | null;
  waveform: number[] | null;
  width: number | null;
  height: number | null;
  /** A small JPEG in Base64. */
  thumbnail: string | null;
  fileName: string | null;
  cipherNonce: string | null;
  encryptionVersion: number;
  keyEpoch: number | null;
  /** Null: sealed in one piece. */
  cipherChunkBytes: number | null;
  partCount: number;
  localUri: string | null;
  /** When this phone learnt that the server no longer has the file. */
  fileDeletedAt: string | null;
  backedUpAt: string | null;
  /** Of the plain file, by its sender: a copy that others bring back must fit. */
  digest: string | null;
  /** What is said in a voice message, once asked for; empty when nothing is. */
  transcript: string | null;
  /**
   * Whether this file has brought old messages into the chat; null while it wasn't
   * looked at.
   */
  broughtHistory: boolean | null;
};

export type Reaction = { messageId: string; userId: string; emoji: string };

/** What somebody has to do: for themselves, or for who gave it to them. */
export type Todo = {
  id: string;
  title: string;
  done: boolean;
  dueAt: string | null;
  createdAt: string;
  updatedAt: string;
  completedAt: string | null;
  /** Who made it. */
  ownerId: string;
  /** On whose list it stands. */
  assigneeId: string;
  conversationId: string | null;
  messageId: string | null;
  /** Of a group, as it was called then. */
  chatTitle: string | null;
};

/** That a message is a task, as the chat says it. */
export type MessageTask = Pick<
  Todo,
  'id' | 'ownerId' | 'assigneeId' | 'done'
> & {
  messageId: string;
};
