package app.wendral.share

import android.app.Activity
import android.content.Intent
import android.os.Bundle
import java.util.concurrent.atomic.AtomicReference

/**
 * Whatever opens the application's only screen comes here first: `MainActivity` tells of it.
 * Android may end the application and keep its task. What opens it again comes right behind the
 * old intent then, so early that Expo tells none of its listeners.
 */
object Opening {
  private val link = AtomicReference<String?>()

  /** `state`: what Android has kept of a screen that it makes anew. */
  fun onCreate(activity: Activity, state: Bundle?) {
    val intent = activity.intent
    look(intent)
    ShareDesk.receiveFirst(activity)
    // What it was first opened with was followed then.
    if (state == null && !isReopened(intent)) keepLink(intent)
  }

  fun onNewIntent(intent: Intent) {
    look(intent)
    ShareDesk.receive(intent)
    keepLink(intent)
  }

  /** Once: a script that starts anew follows none a second time. */
  internal fun takeLink(): String? = link.getAndSet(null)

  /** From the list of recent applications. */
  internal fun isReopened(intent: Intent): Boolean =
    intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0

  private fun keepLink(intent: Intent) {
    if (intent.action == Intent.ACTION_VIEW) link.set(intent.dataString)
  }

  /**
   * Up to Android 12 the first look reads all that an intent brings, and fails at what only
   * another application understands. Expo's packages would let that end this one. From then on
   * the intent has what could be read.
   */
  private fun look(intent: Intent) {
    runCatching { intent.hasExtra("") }
    // Google posts none of our notifications. By this, Expo would take any intent for a tap on one.
    intent.removeExtra("google.message_id")
  }
}
