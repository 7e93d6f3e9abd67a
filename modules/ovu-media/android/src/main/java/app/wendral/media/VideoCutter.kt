package app.wendral.media

import android.content.Context
import android.media.MediaMetadataRetriever
import android.net.Uri
import androidx.media3.common.MediaItem
import androidx.media3.transformer.Composition
import androidx.media3.transformer.EditedMediaItem
import androidx.media3.transformer.ExportException
import androidx.media3.transformer.ExportResult
import androidx.media3.transformer.Transformer
import expo.modules.kotlin.Promise
import java.io.File
import java.util.UUID

/** Makes one new video at a time. Media3 wants to be called on the main thread. */
internal class VideoCutter(private val context: Context, private val folder: File) {
  private class Cut(val transformer: Transformer, val file: File, val promise: Promise)

  private var running: Cut? = null

  fun cut(video: Uri, startMs: Long, endMs: Long, keepSound: Boolean, promise: Promise) {
    stop()
    // Nothing here may let the cut start with a whole picture further back or
    // hide it by an edit list: what was cut away would still be in the file.
    val transformer = Transformer.Builder(context)
      .experimentalSetTrimOptimizationEnabled(true)
      .addListener(object : Transformer.Listener {
        override fun onCompleted(composition: Composition, result: ExportResult) = finish()

        override fun onError(composition: Composition, result: ExportResult, error: ExportException) = fail(error)
      })
      .build()
    val file = File(folder, "cut-${UUID.randomUUID()}.mp4")
    running = Cut(transformer, file, promise)
    val kept = MediaItem.ClippingConfiguration.Builder()
      .setStartPositionMs(startMs)
      .setEndPositionMs(endMs)
      .build()
    val item = MediaItem.Builder().setUri(video).setClippingConfiguration(kept).build()
    transformer.start(EditedMediaItem.Builder(item).setRemoveAudio(!keepSound).build(), file.path)
  }

  fun stop() {
    running?.transformer?.cancel()
    fail(null)
  }

  private fun finish() {
    val (file, promise) = running?.let { it.file to it.promise } ?: return
    try {
      val made = mapOf(
        "uri" to Uri.fromFile(file).toString(),
        "durationMs" to lengthOf(file),
        "byteSize" to file.length()
      )
      running = null
      promise.resolve(made)
    } catch (error: RuntimeException) {
      fail(error)
    }
  }

  private fun fail(error: Exception?) {
    val cut = running ?: return
    running = null
    cut.file.delete()
    cut.promise.reject("ERR_VIDEO_CUT", error?.message ?: "Stopped", error)
  }

  private fun lengthOf(file: File): Long {
    val reader = MediaMetadataRetriever()
    try {
      reader.setDataSource(file.path)
      return requireNotNull(reader.extractMetadata(MediaMetadataRetriever.METADATA_KEY_DURATION)).toLong()
    } finally {
      reader.release()
    }
  }
}
