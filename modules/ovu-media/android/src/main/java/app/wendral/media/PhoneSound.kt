package app.wendral.media

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import android.media.AudioManager

/** What the packages that play and record leave to the application. */
internal class PhoneSound(private val context: Context, private val onHeadsetGone: () -> Unit) : BroadcastReceiver() {
  private val audio = context.getSystemService(AudioManager::class.java)
  private val listener = AudioManager.OnAudioFocusChangeListener {}

  /** Android tells of it a moment before it goes on aloud. */
  fun follow() {
    context.registerReceiver(this, IntentFilter(AudioManager.ACTION_AUDIO_BECOMING_NOISY))
  }

  fun end() {
    context.unregisterReceiver(this)
    quietOthers(false)
  }

  override fun onReceive(context: Context, intent: Intent) = onHeadsetGone()

  @Suppress("DEPRECATION")
  fun quietOthers(on: Boolean) {
    if (on) audio.requestAudioFocus(listener, AudioManager.STREAM_MUSIC, AudioManager.AUDIOFOCUS_GAIN_TRANSIENT_EXCLUSIVE)
    else audio.abandonAudioFocus(listener)
  }
}
