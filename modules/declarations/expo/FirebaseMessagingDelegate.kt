@file:Suppress("unused", "UNUSED_PARAMETER")

package expo.modules.notifications.service.delegates

import android.content.Context
import android.os.Bundle
import expo.modules.notifications.notifications.model.NotificationRequest

open class FirebaseMessagingDelegate {
  companion object {
    fun runTaskManagerTasks(applicationContext: Context, bundle: Bundle) = Unit
  }
}

class ExpoSchedulingDelegate(context: Context) {
  fun getAllScheduledNotifications(): Collection<NotificationRequest> = TODO()
}
