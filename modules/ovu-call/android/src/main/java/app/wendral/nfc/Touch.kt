package app.wendral.nfc

import android.app.Activity
import android.nfc.NfcAdapter
import android.nfc.Tag
import android.nfc.tech.Ndef
import android.os.Handler
import android.os.Looper
import android.os.SystemClock

/** How long the other phone may take to hold still. */
private const val TURN_MS = 3_000L

/** The system puts something of its own in front for a moment when it has read a link. */
private const val GRACE_MS = 1_500L

/**
 * Two phones that touch. Android lets one read the other; whoever was read then reads
 * in turn. In between, the phone can pay and read other cards as always.
 */
internal object Touch {
  /** What other phones get while the application is in front. */
  var link: String? = null
  var onLink: ((String) -> Unit)? = null

  private var screen: Activity? = null
  private var leftAt = -GRACE_MS
  private val timer = Handler(Looper.getMainLooper())

  val isInFront: Boolean
    get() = screen != null || SystemClock.elapsedRealtime() - leftAt < GRACE_MS

  fun enter(activity: Activity?) {
    screen = activity
  }

  fun leave() {
    timer.removeCallbacksAndMessages(null)
    stopReading()
    screen = null
    leftAt = SystemClock.elapsedRealtime()
  }

  fun readInTurn() {
    val activity = screen ?: return
    val flags = NfcAdapter.FLAG_READER_NFC_A or NfcAdapter.FLAG_READER_NFC_B
    adapterOf(activity)?.enableReaderMode(activity, ::read, flags, null)
    timer.removeCallbacksAndMessages(null)
    timer.postDelayed(::stopReading, TURN_MS)
  }

  private fun stopReading() {
    val activity = screen ?: return
    if (!activity.isDestroyed) adapterOf(activity)?.disableReaderMode(activity)
  }

  private fun read(tag: Tag) {
    val record = Ndef.get(tag)?.cachedNdefMessage?.records?.firstOrNull()
    val found = record?.toUri()?.toString() ?: return
    timer.post {
      timer.removeCallbacksAndMessages(null)
      stopReading()
      onLink?.invoke(found)
    }
  }

  private fun adapterOf(activity: Activity) = NfcAdapter.getDefaultAdapter(activity)
}
