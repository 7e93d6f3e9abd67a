package app.wendral.calls

import java.text.ParseException
import java.text.SimpleDateFormat
import java.util.Locale
import java.util.TimeZone

/** Somebody calls. Both ids are the server's. */
data class Call(
  val conversationId: String,
  val invitationId: String,
  val callerName: String,
  val isVideo: Boolean,
  val recipientId: String = "",
  /** Nobody who looks at the phone later may learn who called. */
  val isHidden: Boolean = false,
  /** Of a group call under way, which may belong to no chat. */
  val roomId: String = "",
)

/** One of this phone's. */
data class Account(
  val userId: String,
  /** Tells it from the one that is open, whose label is empty. */
  val label: String,
  /** Null when nobody can tell, and each may be hidden. */
  val hiddenChats: Set<String>?,
) {
  fun hides(conversationId: String): Boolean = hiddenChats?.contains(conversationId) ?: true
}

/** What is to be done about a push. */
sealed interface Order {
  /** The script sees to it. */
  data object HandOn : Order
  data object Nothing : Order
  data class Ring(val call: Call, val forMs: Long) : Order
  /** Whatever rings for it stops. */
  data class Miss(val call: Call) : Order
}

/**
 * Decides over the calls that reach the phone, whether the script runs or not. It
 * knows nothing of Android, so that a test can run it.
 */
class CallDesk {
  /** The script rings by itself then. */
  var isInFront = false
  /** The script has to tell of them once; until then it decides by itself. */
  var accounts = emptyList<Account>()

  /** Then the script runs, and tells callers. */
  var isInCall = false

  var ringing: Call? = null
    private set

  /**
   * What rings without a turn here, by the time since the phone's start: a group call, or the
   * application itself.
   */
  @Volatile var alsoRingsUntil = 0L

  /** Pushes may come late, twice and in any order. */
  private val over = LinkedHashSet<String>()

  @Synchronized
  fun receive(push: Map<String, String>, sentAt: Long, now: Long): Order =
    when (push["kind"]) {
      "call" -> invite(push, sentAt, now)
      "call_cancel" -> cancel(push["invitationId"].orEmpty())
      else -> Order.HandOn
    }

  /** False while it rings for somebody else. */
  @Synchronized
  fun ring(call: Call): Boolean {
    val isFree = ringing == null || ringing?.invitationId == call.invitationId
    if (isFree) ringing = call
    return isFree
  }

  /** It was answered or declined, or the caller gave up. */
  @Synchronized
  fun stop(): Call? {
    val call = ringing
    call?.let { settle(it.invitationId) }
    return call
  }

  /** Up to Android 10, the sound of another notification ends that of a call. */
  fun silences(isCall: Boolean, now: Long): Boolean =
    ringing != null || (!isCall && now < alsoRingsUntil)

  private fun invite(push: Map<String, String>, sentAt: Long, now: Long): Order {
    if (accounts.isEmpty() || isInFront || isInCall) return Order.HandOn
    // Somebody who has signed out since is none of this phone's business.
    val account = accounts.find { it.userId == push["recipientId"] } ?: return Order.Nothing
    val call = callOf(push, account) ?: return Order.HandOn
    val id = call.invitationId
    if (id in over || id == ringing?.invitationId) return Order.Nothing
    val forMs = timeLeft(push["expiresAt"].orEmpty(), sentAt, now)
    if (forMs > 0 && ring(call)) return Order.Ring(call, forMs)
    settle(id)
    return Order.Miss(call)
  }

  private fun cancel(id: String): Order {
    val call = ringing?.takeIf { it.invitationId == id }
    if (call == null && id in over) return Order.Nothing
    settle(id)
    return if (call == null) Order.HandOn else Order.Miss(call)
  }

  private fun settle(id: String) {
    if (ringing?.invitationId == id) ringing = null
    over += id
    if (over.size > REMEMBERED) over.remove(over.first())
  }

  private fun callOf(push: Map<String, String>, account: Account): Call? {
    val conversationId = push["conversationId"].orEmpty()
    val invitationId = push["invitationId"].orEmpty()
    if (conversationId.isEmpty() || invitationId.isEmpty()) return null
    val name = listOf(push["callerName"].orEmpty(), account.label)
    return Call(
      conversationId,
      invitationId,
      name.filter(String::isNotEmpty).joinToString(" · "),
      push["callType"] == "video",
      account.userId,
      account.hides(conversationId),
    )
  }

  /**
   * No push outlives its invitation. So one that looks older came to a phone whose
   * clock is wrong, and rings as long as it had when it was sent.
   */
  private fun timeLeft(expiresAt: String, sentAt: Long, now: Long): Long {
    val end = timeOf(expiresAt) ?: return 0
    val whole = (end - sentAt).coerceAtMost(LONGEST_MS)
    return (end - now).takeIf { it in 0..whole } ?: whole
  }

  private fun timeOf(text: String): Long? {
    val format = SimpleDateFormat("yyyy-MM-dd'T'HH:mm:ss.SSS'Z'", Locale.ROOT)
    format.timeZone = TimeZone.getTimeZone("UTC")
    return try {
      format.parse(text)?.time
    } catch (_: ParseException) {
      null
    }
  }

  companion object {
    const val LONGEST_MS = 60_000L
    private const val REMEMBERED = 100

    /** So soon after another notification, the system shows a call but mutes it. */
    private const val MUTED_MS = 1_100L

    /** `shownAt`: the application's newest notification, or 0. */
    fun mutedFor(shownAt: Long, now: Long): Long = (shownAt + MUTED_MS - now).coerceIn(0, MUTED_MS)
  }
}
