package expo.modules.kotlin.sharedobjects

open class SharedRef<RefType>(val ref: RefType)
