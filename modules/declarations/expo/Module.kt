@file:Suppress("FunctionName", "unused", "UNUSED_PARAMETER")

// What the native modules call of Expo; its own sources can't be compiled alone.
package expo.modules.kotlin.modules

import android.app.Activity
import android.content.Intent
import expo.modules.kotlin.AppContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.BaseAsyncFunctionComponent

interface ModuleDefinitionData

data class OnActivityResultPayload(val requestCode: Int, val resultCode: Int, val data: Intent?)

abstract class Module {
  val appContext: AppContext get() = TODO()
  abstract fun definition(): ModuleDefinitionData
  fun sendEvent(name: String, body: Map<String, Any?>) = Unit
}

fun Module.ModuleDefinition(block: ModuleDefinitionBuilder.() -> Unit): ModuleDefinitionData = TODO()

class ModuleDefinitionBuilder {
  fun Name(name: String) = Unit
  fun Events(vararg events: String) = Unit

  fun OnCreate(body: () -> Unit) = Unit
  fun OnDestroy(body: () -> Unit) = Unit
  fun OnActivityEntersForeground(body: () -> Unit) = Unit
  fun OnActivityEntersBackground(body: () -> Unit) = Unit
  fun OnUserLeavesActivity(body: () -> Unit) = Unit
  fun OnNewIntent(body: (Intent) -> Unit) = Unit
  fun OnActivityResult(body: (Activity, OnActivityResultPayload) -> Unit) = Unit

  fun <R> Function(name: String, body: () -> R) = Unit
  fun <R, A> Function(name: String, body: (A) -> R) = Unit
  fun <R, A, B> Function(name: String, body: (A, B) -> R) = Unit
  fun <R, A, B, C> Function(name: String, body: (A, B, C) -> R) = Unit
  fun <R, A, B, C, D> Function(name: String, body: (A, B, C, D) -> R) = Unit
  fun <R, A, B, C, D, E> Function(name: String, body: (A, B, C, D, E) -> R) = Unit

  fun <R> AsyncFunction(name: String, body: () -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A> AsyncFunction(name: String, body: (A) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B> AsyncFunction(name: String, body: (A, B) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C> AsyncFunction(name: String, body: (A, B, C) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C, D, E> AsyncFunction(name: String, body: (A, B, C, D, E) -> R): BaseAsyncFunctionComponent = TODO()
}
