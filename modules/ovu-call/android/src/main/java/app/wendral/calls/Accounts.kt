package app.wendral.calls

import android.content.Context
import org.json.JSONArray
import org.json.JSONObject

private const val FILE = "calls"
private const val ACCOUNTS = "accounts"

/** What the script has last said of the phone's accounts, for when it doesn't run. */
internal object Accounts {
  fun keep(context: Context, list: String) =
    context.getSharedPreferences(FILE, Context.MODE_PRIVATE).edit().putString(ACCOUNTS, list).apply()

  fun read(context: Context): List<Account> {
    val list = context.getSharedPreferences(FILE, Context.MODE_PRIVATE).getString(ACCOUNTS, null)
    return JSONArray(list ?: "[]").objects().map { account ->
      val hidden = account.optJSONArray("hiddenChats")
      Account(
        account.optString("userId"),
        account.optString("label"),
        hidden?.let { chats -> List(chats.length(), chats::optString).toSet() },
      )
    }
  }

  private fun JSONArray.objects(): List<JSONObject> = List(length(), ::getJSONObject)
}
