package app.wendral.screen

/**
 * Whether whoever comes back sees what they left. The script only runs again when they
 * are there, and then has to look whether they are asked for the PIN. It knows nothing
 * of Android, so that a test can run it.
 */
internal class ReturnRule {
  /** Null while the PIN lock is off. */
  var lockAfterMs: Long? = null

  /** Nobody is asked who comes back to a call or from a window of the system. */
  var isHeldOff = false

  /**
   * Nothing but the script ends it. One that hangs could take no PIN either, and time
   * alone must open nothing; the application's next start has a script of its own.
   */
  private var isUndecided = false

  private var leftAt: Long? = null

  /** Only the first departure counts: parts of the system may stand in between. */
  fun leave(now: Long) {
    leftAt = leftAt ?: now
  }

  /** True when nothing may be seen until `decide`, also where that was so before. */
  fun comeBack(now: Long): Boolean {
    val away = leftAt?.let { now - it } ?: 0
    val isDue = lockAfterMs?.let { away >= it } ?: false
    if (isDue && !isHeldOff) isUndecided = true
    return isUndecided
  }

  fun arrive() {
    leftAt = null
  }

  fun decide() {
    isUndecided = false
  }
}
