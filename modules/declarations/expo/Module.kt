@file:Suppress("FunctionName", "unused", "UNUSED_PARAMETER")

// What the native modules call of Expo; its own sources can't be compiled alone.
package expo.modules.kotlin.modules

import expo.modules.kotlin.AppContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.BaseAsyncFunctionComponent

interface ModuleDefinitionData

abstract class Module {
  val appContext: AppContext get() = TODO()
  abstract fun definition(): ModuleDefinitionData
}

fun Module.ModuleDefinition(block: ModuleDefinitionBuilder.() -> Unit): ModuleDefinitionData = TODO()

class ModuleDefinitionBuilder {
  fun Name(name: String) = Unit

  fun <R> AsyncFunction(name: String, body: () -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A> AsyncFunction(name: String, body: (A) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B> AsyncFunction(name: String, body: (A, B) -> R): BaseAsyncFunctionComponent = TODO()
  fun <R, A, B, C, D, E> AsyncFunction(name: String, body: (A, B, C, D, E) -> R): BaseAsyncFunctionComponent = TODO()
}
