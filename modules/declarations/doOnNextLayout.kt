@file:Suppress("unused", "UNUSED_PARAMETER", "UnusedReceiverParameter")

package androidx.core.view

import android.view.View

fun View.doOnNextLayout(action: (View) -> Unit) = Unit
