package app.wendral.media

import android.content.Context
import android.graphics.Bitmap
import android.graphics.BitmapFactory
import android.graphics.Canvas
import android.graphics.Color
import android.graphics.Matrix
import android.graphics.Paint
import android.graphics.Path
import android.graphics.PorterDuff
import android.graphics.Typeface
import android.media.ExifInterface
import android.net.Uri
import android.os.Build
import android.text.Layout
import android.text.StaticLayout
import android.text.TextDirectionHeuristics
import android.text.TextPaint
import expo.modules.kotlin.exception.CodedException
import expo.modules.kotlin.records.Field
import expo.modules.kotlin.records.Record
import java.io.File
import java.io.InputStream
import kotlin.math.ceil
import kotlin.math.roundToInt

/** Corners of a line: x and y in turn. */
class Stroke : Record {
  @Field val points: FloatArray = floatArrayOf()
  @Field val color: String = ""
  @Field val width: Float = 0f
}

class Line : Record {
  @Field val text: String = ""
  @Field val isRtl: Boolean = false
  @Field val x: Float = 0f
  @Field val top: Float = 0f
  @Field val height: Float = 0f
  @Field val fontSize: Float = 0f
  @Field val color: String = ""
}

class Shadow : Record {
  @Field val offset: Float = 0f
  @Field val blur: Float = 0f
}

/** All that is drawn, in pixels of the photo that comes out. */
class PhotoOrder : Record {
  @Field val width: Int = 0
  @Field val height: Int = 0
  @Field val sample: Int = 1
  @Field val turn: FloatArray = floatArrayOf()
  @Field val strokes: List<Stroke> = emptyList()
  @Field val lines: List<Line> = emptyList()
  @Field val shadow: Shadow = Shadow()
  @Field val quality: Float = 1f
}

private const val SHADOW_COLOR = 0x80000000.toInt()

internal class PhotoPainter(private val context: Context, private val folder: File) {
  /** Its size as it lies in the file, and how the camera was held. */
  fun read(photo: Uri): Map<String, Int> {
    val bounds = BitmapFactory.Options().apply { inJustDecodeBounds = true }
    open(photo).use { BitmapFactory.decodeStream(it, null, bounds) }
    if (bounds.outWidth <= 0) throw CodedException("Not a picture")
    val notes = open(photo).use { ExifInterface(it) }
    return mapOf(
      "width" to bounds.outWidth,
      "height" to bounds.outHeight,
      "orientation" to notes.getAttributeInt(ExifInterface.TAG_ORIENTATION, ExifInterface.ORIENTATION_NORMAL)
    )
  }

  fun paint(photo: Uri, order: PhotoOrder): String {
    val picture = upright(photo, order)
    try {
      val canvas = Canvas(picture)
      order.strokes.forEach { canvas.draw(it) }
      order.lines.forEach { canvas.write(it, order.shadow) }
      return save(picture, order.quality)
    } finally {
      picture.recycle()
    }
  }

  fun saveJpeg(picture: Bitmap, quality: Float): String {
    if (!picture.hasAlpha()) return save(picture, quality)
    val opaque = picture.copy(Bitmap.Config.ARGB_8888, true)
    try {
      opaque.fillGround()
      return save(opaque, quality)
    } finally {
      opaque.recycle()
    }
  }

  private fun open(photo: Uri): InputStream =
    context.contentResolver.openInputStream(photo) ?: throw CodedException("No file at $photo")

  /** One large picture in memory where the stored one can be drawn on, else two. */
  private fun upright(photo: Uri, order: PhotoOrder): Bitmap {
    val options = BitmapFactory.Options().apply {
      inSampleSize = order.sample
      inMutable = true
    }
    val stored = open(photo).use { BitmapFactory.decodeStream(it, null, options) }
      ?: throw CodedException("Not a picture")
    val place = Matrix().apply { setValues(order.turn) }
    if (place.isIdentity && stored.width == order.width && stored.height == order.height) {
      // For bright screens: a second picture, in which all can be read that is painted over.
      if (Build.VERSION.SDK_INT >= 34) stored.setGainmap(null)
      if (stored.hasAlpha()) stored.fillGround()
      return stored
    }

    try {
      place.preScale(1f / stored.width, 1f / stored.height)
      place.postScale(order.width.toFloat(), order.height.toFloat())
      val turned = Bitmap.createBitmap(order.width, order.height, Bitmap.Config.ARGB_8888)
      Canvas(turned).drawBitmap(stored, place, Paint(Paint.FILTER_BITMAP_FLAG))
      if (stored.hasAlpha()) turned.fillGround()
      return turned
    } finally {
      stored.recycle()
    }
  }

  /** A JPEG has no transparency, and would show black there. */
  private fun Bitmap.fillGround() = Canvas(this).drawColor(Color.WHITE, PorterDuff.Mode.DST_OVER)

  private fun Canvas.draw(stroke: Stroke) {
    val points = stroke.points
    val path = Path()
    path.moveTo(points[0], points[1])
    for (at in 2 until points.size step 2) path.lineTo(points[at], points[at + 1])
    drawPath(path, Paint(Paint.ANTI_ALIAS_FLAG).apply {
      style = Paint.Style.STROKE
      strokeCap = Paint.Cap.ROUND
      strokeJoin = Paint.Join.ROUND
      strokeWidth = stroke.width
      color = Color.parseColor(stroke.color)
    })
  }

  /** `StaticLayout` orders words of both directions, which `drawText` can't be told. */
  private fun Canvas.write(line: Line, shadow: Shadow) {
    val paint = TextPaint(Paint.ANTI_ALIAS_FLAG or Paint.SUBPIXEL_TEXT_FLAG).apply {
      typeface = extraBold
      textSize = line.fontSize
      color = Color.parseColor(line.color)
      setShadowLayer(shadow.blur, 0f, shadow.offset, SHADOW_COLOR)
    }
    val width = ceil(Layout.getDesiredWidth(line.text, paint)).toInt() + 1
    val layout = StaticLayout.Builder.obtain(line.text, 0, line.text.length, paint, width)
      .setTextDirection(if (line.isRtl) TextDirectionHeuristics.RTL else TextDirectionHeuristics.LTR)
      .setAlignment(Layout.Alignment.ALIGN_CENTER)
      .build()
    val letters = paint.fontMetrics
    val baseline = line.top + (line.height - letters.ascent - letters.descent) / 2
    save()
    translate(line.x - width / 2f, baseline - layout.getLineBaseline(0))
    layout.draw(this)
    restore()
  }

  private fun save(picture: Bitmap, quality: Float): String {
    val file = File.createTempFile("picture", ".jpg", folder)
    val isSaved = file.outputStream().use { picture.compress(Bitmap.CompressFormat.JPEG, (quality * 100).roundToInt(), it) }
    if (!isSaved) {
      file.delete()
      throw CodedException("The photo could not be written")
    }
    return Uri.fromFile(file).toString()
  }
}

/** The font of all words that name none; older phones have no bolder one than bold. */
private val extraBold: Typeface =
  if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.P) Typeface.create(Typeface.DEFAULT, 800, false)
  else Typeface.DEFAULT_BOLD
