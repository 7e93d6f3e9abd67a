/**
 * What nobody needs before they see their chats. In the browser it is a file of
 * its own, which comes after the first screen; `signedInPartLoader` loads it.
 * A screen runs when it is first opened.
 */
import './backgroundTasks';

export { followAskedCall } from '../features/calls/namedCall';
export { enterRoom } from '../features/calls/rooms/openRoom';
export { removeLeftReminders } from '../features/productivity/reminders';
export { removeLeftTodoReminders } from '../features/todo/todoReminders';
export { restoreWords } from '../sync/restoreWords';
export { startAccountServices } from './accountServices';

export { CropHost } from '../components/CropDialog';
export { AdminDashboardScreen } from '../features/admin/AdminDashboardScreen';
export { AssistantScreen } from '../features/ai/AssistantScreen';
export { LegacyLoginScreen } from '../features/auth/LegacyLoginScreen';
export { LinkPhoneScreen } from '../features/auth/LinkPhoneScreen';
export { ProfileSetupScreen } from '../features/auth/ProfileSetupScreen';
export { RecoverScreen } from '../features/auth/RecoverScreen';
export { BackupScreen } from '../features/backup/BackupScreen';
export { RecoveryCodeReminder } from '../features/backup/RecoveryCodeReminder';
export { RestoreBackupScreen } from '../features/backup/RestoreBackupScreen';
export { CallAboveLock } from '../features/calls/CallAboveLock';
export { CallActionScreen } from '../features/calls/CallActionScreen';
export { CallMiniOverlay } from '../features/calls/CallMiniOverlay';
export { CallOpener } from '../features/calls/CallOpener';
export { CallRatingSheet } from '../features/calls/CallRatingSheet';
export { CallsScreen } from '../features/calls/CallsScreen';
export { IncomingCallScreen } from '../features/calls/IncomingCallScreen';
export { ReturnToCall } from '../features/calls/mini/ReturnToCall';
export { RoomInviteScreen } from '../features/calls/rooms/RoomInviteScreen';
export { RoomScreen } from '../features/calls/rooms/RoomScreen';
export { VideoCallScreen } from '../features/calls/VideoCallScreen';
export { VoiceCallScreen } from '../features/calls/VoiceCallScreen';
export { ConversationScreen } from '../features/chat/conversation/ConversationScreen';
export { StarredMessagesScreen } from '../features/chat/starred/StarredMessagesScreen';
export { ViewOnceScreen } from '../features/chat/viewOnce/ViewOnceScreen';
export { MediaViewerScreen } from '../features/chat/viewer/MediaViewerScreen';
export { AddMembersScreen } from '../features/groups/AddMembersScreen';
export { CreateGroupScreen } from '../features/groups/CreateGroupScreen';
export { GroupInfoScreen } from '../features/groups/GroupInfoScreen';
export { NotificationsScreen } from '../features/notifications/NotificationsScreen';
export { AddContactScreen } from '../features/people/codes/AddContactScreen';
export { MyQrScreen } from '../features/people/codes/MyQrScreen';
export { ProfileLinkScreen } from '../features/people/codes/ProfileLinkScreen';
export { ScanQrScreen } from '../features/people/codes/ScanQrScreen';
export { BlockedUsersScreen } from '../features/people/BlockedUsersScreen';
export { ContactScreen } from '../features/contact/ContactScreen';
export { ContactsScreen } from '../features/people/ContactsScreen';
export { DirectoryScreen } from '../features/people/DirectoryScreen';
export { FindFriendsScreen } from '../features/people/FindFriendsScreen';
export { NewContactScreen } from '../features/people/NewContactScreen';
export { NfcContactListener } from '../features/people/nfc/NfcContactListener';
export { NfcShareScreen } from '../features/people/nfc/NfcShareScreen';
export { ProfileScreen } from '../features/people/ProfileScreen';
export { CreateConversationItemScreen } from '../features/productivity/CreateConversationItemScreen';
export { ScheduledMessagesScreen } from '../features/productivity/ScheduledMessagesScreen';
export { WatchTogetherScreen } from '../features/productivity/watch/WatchTogetherScreen';
export { DevicesScreen } from '../features/security/DevicesScreen';
export { ScreenshotGuard } from '../features/security/ScreenshotGuard';
export { SecurityScreen } from '../features/security/SecurityScreen';
export { SafetyNumberScreen } from '../features/security/SafetyNumberScreen';
export { WebLinkScreen } from '../features/security/WebLinkScreen';
export { ShareTargetHost } from '../features/share/ShareTargetHost';
export { AboutScreen } from '../features/settings/AboutScreen';
export { AccountScreen } from '../features/settings/AccountScreen';
export { AppearanceScreen } from '../features/settings/AppearanceScreen';
export { BusinessProfileScreen } from '../features/settings/BusinessProfileScreen';
export { HelpScreen } from '../features/settings/HelpScreen';
export { LanguageScreen } from '../features/settings/LanguageScreen';
export { PrivacyScreen } from '../features/settings/PrivacyScreen';
export { SettingsScreen } from '../features/settings/SettingsScreen';
export { StorageScreen } from '../features/settings/StorageScreen';
export { UpdatesScreen } from '../features/status/UpdatesScreen';
export { StatusViewerScreen } from '../features/status/viewer/StatusViewerScreen';
export { TodoScreen } from '../features/todo/TodoScreen';
export { VerifyIdentityScreen } from '../features/verification/VerifyIdentityScreen';
