package app.wendral.screen

import android.app.Activity
import android.app.Application.ActivityLifecycleCallbacks
import android.os.Bundle
import android.view.WindowManager.LayoutParams.FLAG_SECURE
import com.facebook.react.ReactActivity
import java.lang.ref.WeakReference

/**
 * The application's only window, which Android may take down and make anew at any time.
 * What the script wants of it holds for each. Everything here runs on the main thread.
 */
internal object OwnWindow : ActivityLifecycleCallbacks {
  private var owner = WeakReference<Activity>(null)

  private var isSecure = false

  fun setSecure(on: Boolean) {
    isSecure = on
    owner.get()?.let(::applyTo)
  }

  /** The script has ended; the next one says what it wants. */
  fun forget() = setSecure(false)

  private fun applyTo(activity: Activity) =
    activity.window.setFlags(if (isSecure) FLAG_SECURE else 0, FLAG_SECURE)

  override fun onActivityCreated(activity: Activity, savedInstanceState: Bundle?) {
    if (activity !is ReactActivity) return
    owner = WeakReference(activity)
    applyTo(activity)
  }

  override fun onActivityStarted(activity: Activity) = Unit
  override fun onActivityResumed(activity: Activity) = Unit
  override fun onActivityPaused(activity: Activity) = Unit
  override fun onActivityDestroyed(activity: Activity) = Unit
  override fun onActivityStopped(activity: Activity) = Unit
  override fun onActivitySaveInstanceState(activity: Activity, outState: Bundle) = Unit
}
