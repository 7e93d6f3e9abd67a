@file:Suppress("FunctionName", "unused", "UNUSED_PARAMETER")

package expo.modules.kotlin.modules

import expo.modules.kotlin.AppContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.BaseAsyncFunctionComponent

interface ModuleDefinitionData

abstract class Module {
  val appContext: AppContext get() = TODO()
  fun sendEvent(name: String, body: Map<String, Any?>) = Unit
  abstract fun definition(): ModuleDefinitionData
}

fun Module.ModuleDefinition(block: ModuleDefinitionBuilder.() -> Unit): ModuleDefinitionData = TODO()

class ModuleDefinitionBuilder {
  fun Name(name: String) = Unit
  fun Events(vararg events: String) = Unit
  fun OnDestroy(body: () -> Unit) = Unit

  fun <R> AsyncFunction(name: String, body: () -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A> AsyncFunction(name: String, body: (A) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B> AsyncFunction(name: String, body: (A, B) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C> AsyncFunction(name: String, body: (A, B, C) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C, D> AsyncFunction(name: String, body: (A, B, C, D) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C, D, E> AsyncFunction(name: String, body: (A, B, C, D, E) -> R): BaseAsyncFunctionComponent = TODO()
}
