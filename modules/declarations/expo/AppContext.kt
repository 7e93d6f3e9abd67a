package expo.modules.kotlin

import android.app.Activity
import android.content.Context
import java.io.File
import kotlinx.coroutines.CoroutineScope

interface AppContext {
  val reactContext: Context?
  val currentActivity: Activity?
  val cacheDirectory: File
  val backgroundCoroutineScope: CoroutineScope
}

interface Promise {
  fun resolve(value: Any?)
  fun reject(code: String?, message: String?, cause: Throwable?)
}
