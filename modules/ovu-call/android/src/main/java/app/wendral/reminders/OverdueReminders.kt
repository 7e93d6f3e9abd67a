package app.wendral.reminders

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import expo.modules.notifications.notifications.interfaces.SchedulableNotificationTrigger
import expo.modules.notifications.notifications.model.Notification
import expo.modules.notifications.service.NotificationsService
import expo.modules.notifications.service.delegates.ExpoSchedulingDelegate

/**
 * Shows what fell due while the phone was off, or not yet unlocked after a restart. The
 * package for notifications comes next: it sets the alarms again, and forgets all that
 * is over.
 */
class OverdueReminders : BroadcastReceiver() {
  override fun onReceive(context: Context, intent: Intent) {
    for (request in ExpoSchedulingDelegate(context).getAllScheduledNotifications()) {
      val trigger = request.trigger as? SchedulableNotificationTrigger ?: continue
      if (trigger.nextTriggerDate() != null) continue
      // The script isn't asked: it may be only starting, and then nothing would be shown.
      NotificationsService.present(context, Notification(request))
    }
  }
}
