package app.wendral.screen

import android.content.Context
import android.os.LocaleList
import com.facebook.react.modules.i18nmanager.I18nUtil

/** Where React Native keeps what the script has said of the layout. */
private const val NOTES = "com.facebook.react.modules.i18nmanager.I18nUtil"
private const val PHONE_DECIDES = "RCTI18nUtil_allowRTL"

/**
 * What the script says of the layout holds from the next start on. At the first one it has said
 * nothing, and the phone may have learned another language since.
 */
internal fun layOutForPhone(context: Context) {
  val notes = context.getSharedPreferences(NOTES, Context.MODE_PRIVATE)
  if (!notes.getBoolean(PHONE_DECIDES, true)) return
  val phone = LocaleList.getDefault()
  I18nUtil.instance.forceRTL(context, isArabicFirst(List(phone.size()) { phone[it].language }))
}

/** Of the languages that the application speaks, chosen as in src/i18n. */
internal fun isArabicFirst(languages: List<String>): Boolean =
  languages.find { it == "ar" || it == "en" } == "ar"
