package app.wendral.media

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import android.media.AudioManager

/** What the packages that play leave to the application. */
internal class PhoneSound(private val context: Context, private val onHeadsetGone: () -> Unit) : BroadcastReceiver() {
  /** Android tells of it a moment before it goes on aloud. */
  fun follow() {
    context.registerReceiver(this, IntentFilter(AudioManager.ACTION_AUDIO_BECOMING_NOISY))
  }

  fun end() = context.unregisterReceiver(this)

  override fun onReceive(context: Context, intent: Intent) = onHeadsetGone()
}
