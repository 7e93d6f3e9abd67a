package app.wendral.share

import android.app.Activity
import android.content.Intent
import androidx.activity.result.PickVisualMediaRequest
import androidx.activity.result.contract.ActivityResultContracts.PickMultipleVisualMedia
import androidx.activity.result.contract.ActivityResultContracts.PickVisualMedia
import expo.modules.kotlin.Promise
import kotlin.concurrent.thread

private const val REQUEST = 3107

/**
 * The system's picker for several photos and videos. Expo copies them all before it answers,
 * and gives none when one can't be copied.
 */
internal class MediaPicker(private val reader: ShareReader) {
  private var asking: Promise? = null

  fun open(activity: Activity, limit: Int, promise: Promise) {
    val wanted = PickVisualMediaRequest.Builder()
      .setMediaType(PickVisualMedia.ImageAndVideo)
      .setOrderedSelection(true)
      .build()
    val picker = PickMultipleVisualMedia(limit).createIntent(activity, wanted)
    activity.startActivityForResult(picker, REQUEST)
    // Its picker was lost.
    asking?.resolve(emptyList<Any>())
    asking = promise
  }

  fun receive(request: Int, answer: Intent?) {
    if (request != REQUEST) return
    val promise = asking ?: return
    asking = null
    // Who has them may take long to say what they are.
    thread {
      runCatching { answer?.let(reader::readPicked).orEmpty() }
        .onSuccess { promise.resolve(it) }
        .onFailure { promise.reject("ERR_PICKED", it.message, it) }
    }
  }
}
