package app.wendral.calls

import android.content.Context
import com.facebook.react.modules.i18nmanager.I18nUtil

/** What is said before the script runs. The application says the same in src/i18n. */
internal class CallTexts(
  val voice: String,
  val video: String,
  val answer: String,
  val decline: String,
  val connecting: String,
  val ongoing: String,
  val hangUp: String,
  val seeCalls: String,
  val missed: String,
  private val missedWithName: String,
) {
  fun missedFrom(name: String) = missedWithName.replace("{{name}}", name)

  companion object {
    /** The application's language may not be the phone's; its direction is kept, and tells. */
    fun of(context: Context): CallTexts =
      if (I18nUtil.instance.isRTL(context)) arabic else english

    private val english = CallTexts(
      voice = "Incoming voice call",
      video = "Incoming video call",
      answer = "Answer",
      decline = "Decline",
      connecting = "Connecting…",
      ongoing = "Call in progress",
      hangUp = "End call",
      seeCalls = "Tap to view your calls.",
      missed = "Missed call",
      missedWithName = "Missed call from {{name}}",
    )

    private val arabic = CallTexts(
      voice = "مكالمة صوتية واردة",
      video = "مكالمة فيديو واردة",
      answer = "رد",
      decline = "رفض",
      connecting = "جارٍ الاتصال…",
      ongoing = "مكالمة جارية",
      hangUp = "إنهاء المكالمة",
      seeCalls = "اضغط لعرض مكالماتك.",
      missed = "مكالمة فائتة",
      missedWithName = "مكالمة فائتة من {{name}}",
    )
  }
}
