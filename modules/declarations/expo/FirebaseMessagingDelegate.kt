@file:Suppress("unused", "UNUSED_PARAMETER")

package expo.modules.notifications.service.delegates

import android.content.Context
import android.os.Bundle

open class FirebaseMessagingDelegate {
  companion object {
    fun runTaskManagerTasks(applicationContext: Context, bundle: Bundle) = Unit
  }
}
