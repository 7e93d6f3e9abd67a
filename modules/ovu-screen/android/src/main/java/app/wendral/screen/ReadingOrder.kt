package app.wendral.screen

import android.R.id.accessibilityActionScrollDown
import android.R.id.accessibilityActionScrollUp
import android.os.Build
import android.os.Bundle
import android.view.View
import android.view.ViewGroup
import android.view.accessibility.AccessibilityEvent
import android.view.accessibility.AccessibilityNodeInfo
import android.view.accessibility.AccessibilityNodeInfo.ACTION_SCROLL_BACKWARD
import android.view.accessibility.AccessibilityNodeInfo.ACTION_SCROLL_FORWARD
import android.view.accessibility.AccessibilityNodeInfo.AccessibilityAction
import androidx.core.view.AccessibilityDelegateCompat
import androidx.core.view.ViewCompat
import androidx.core.view.accessibility.AccessibilityNodeInfoCompat
import androidx.core.view.doOnNextLayout
import com.facebook.react.uimanager.util.ReactFindViewUtil

/** The `nativeID` of lists that begin at their lower end. */
private const val INVERTED_LIST = "inverted-list"

/**
 * An inverted list is laid out from its last row to its first, and only drawn the other way
 * round. Screen readers are told how it is laid out, and would read it backwards. Android asks
 * for what is turned here only while somebody needs it.
 */
internal object ReadingOrder : ReactFindViewUtil.OnMultipleViewsFoundListener {
  fun follow() = ReactFindViewUtil.addViewsListener(this, setOf(INVERTED_LIST))

  override fun onViewFound(view: View, nativeId: String) {
    val former = ViewCompat.getAccessibilityDelegate(view)
    // React Native may tell of the same view again.
    if (former == null || former is TurnedList) return
    ViewCompat.setAccessibilityDelegate(view, TurnedList(former))
    // What holds its rows isn't in it yet.
    view.doOnNextLayout { rowsOf(it)?.setAccessibilityDelegate(TurnedRows) }
  }
}

private fun rowsOf(list: View) = (list as? ViewGroup)?.getChildAt(0) as? ViewGroup

private class TurnedList(private val former: AccessibilityDelegateCompat) : AccessibilityDelegateCompat() {
  override fun onInitializeAccessibilityNodeInfo(host: View, info: AccessibilityNodeInfoCompat) {
    former.onInitializeAccessibilityNodeInfo(host, info)
    val node = info.unwrap()
    rowsOf(host)?.let { node.turnRows(host, it) }
    val scrolls = node.actionList.filter { it.id in opposites }
    scrolls.forEach { node.removeAction(it) }
    scrolls.forEach { node.addAction(AccessibilityAction(opposites.getValue(it.id), null)) }
  }

  override fun performAccessibilityAction(host: View, action: Int, args: Bundle?) =
    former.performAccessibilityAction(host, opposites[action] ?: action, args)

  override fun onInitializeAccessibilityEvent(host: View, event: AccessibilityEvent) {
    former.onInitializeAccessibilityEvent(host, event)
    if (event.eventType != AccessibilityEvent.TYPE_VIEW_SCROLLED) return
    event.scrollY = event.maxScrollY - event.scrollY
    if (Build.VERSION.SDK_INT >= 28) event.scrollDeltaY = -event.scrollDeltaY
  }
}

/** For readers that also want to know of views which only hold others. */
private object TurnedRows : View.AccessibilityDelegate() {
  override fun onInitializeAccessibilityNodeInfo(host: View, info: AccessibilityNodeInfo) {
    super.onInitializeAccessibilityNodeInfo(host, info)
    info.turnRows(host, host as ViewGroup)
  }
}

private val opposites = mapOf(
  ACTION_SCROLL_FORWARD to ACTION_SCROLL_BACKWARD,
  ACTION_SCROLL_BACKWARD to ACTION_SCROLL_FORWARD,
  accessibilityActionScrollDown to accessibilityActionScrollUp,
  accessibilityActionScrollUp to accessibilityActionScrollDown,
)

private fun AccessibilityNodeInfo.turnRows(host: View, rows: ViewGroup) {
  val pieces = ArrayList<View>()
  host.addChildrenForAccessibility(pieces)
  pieces.forEach { removeChild(it) }
  lastRowFirst(pieces) { piece ->
    generateSequence(piece) { it.parent as? View }.find { it.parent === rows }
  }.forEach { addChild(it) }
}

/** Within a row everything stays in its order. */
internal fun <Piece, Row> lastRowFirst(pieces: List<Piece>, rowOf: (Piece) -> Row): List<Piece> =
  pieces.groupBy(rowOf).values.reversed().flatten()
