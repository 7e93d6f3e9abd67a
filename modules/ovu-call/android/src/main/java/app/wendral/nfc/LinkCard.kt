package app.wendral.nfc

import java.io.ByteArrayOutputStream

private val DONE = bytesOf(0x90, 0x00)
private val NOT_FOUND = bytesOf(0x6A, 0x82)
private val NOT_KNOWN = bytesOf(0x6D, 0x00)

private const val SELECT = 0xA4
private const val READ = 0xB0
private const val CONTENTS = 0xE103
private const val MESSAGE = 0xE104
private const val LONGEST = 0x7FFF

/** Every reader asks for cards with a message by this name. */
private val CARD = bytesOf(0xD2, 0x76, 0x00, 0x00, 0x85, 0x01, 0x01)

/**
 * Answers like a card with a link on it, which every phone can read. The second record
 * names the application: a phone without it shows where to get it.
 */
class LinkCard(link: String, application: String) {
  /** The link was read to its end. */
  var isRead = false
    private set

  private val message = withLength(
    record(kind = 0x91, type = "U", payload = bytesOf(0x00) + link.toByteArray()) +
      record(kind = 0x54, type = "android.com:pkg", payload = application.toByteArray()),
  )
  private val contents = bytesOf(0x00, 0x0F, 0x20, 0x00, 0xFF, 0x00, 0xFF, 0x04, 0x06) +
    twoBytes(MESSAGE) + twoBytes(LONGEST) + bytesOf(0x00, 0xFF)
  private var file: ByteArray? = null

  fun answer(command: ByteArray): ByteArray {
    if (command.size < 5) return NOT_KNOWN
    return when (command.at(1)) {
      SELECT -> select(command)
      READ -> read(from = command.at(2) * 256 + command.at(3), length = command.at(4))
      else -> NOT_KNOWN
    }
  }

  private fun select(command: ByteArray): ByteArray {
    val name = command.drop(5).take(command.at(4)).toByteArray()
    file = when {
      name.contentEquals(CARD) -> return DONE
      name.contentEquals(twoBytes(CONTENTS)) -> contents
      name.contentEquals(twoBytes(MESSAGE)) -> message
      else -> return NOT_FOUND
    }
    return DONE
  }

  private fun read(from: Int, length: Int): ByteArray {
    val open = file?.takeIf { from <= it.size } ?: return NOT_FOUND
    val end = (from + length).coerceAtMost(open.size)
    if (open === message && end == open.size) isRead = true
    return open.copyOfRange(from, end) + DONE
  }
}

private fun record(kind: Int, type: String, payload: ByteArray): ByteArray {
  // Without the mark for short ones, the length has four bytes.
  val isShort = payload.size < 256
  val out = ByteArrayOutputStream()
  out.write(if (isShort) kind else kind and 0xEF)
  out.write(type.length)
  if (!isShort) out.write(bytesOf(0, 0))
  out.write(if (isShort) bytesOf(payload.size) else twoBytes(payload.size))
  out.write(type.toByteArray())
  out.write(payload)
  return out.toByteArray()
}

private fun ByteArray.at(place: Int) = this[place].toInt() and 0xFF
private fun bytesOf(vararg values: Int) = ByteArray(values.size) { values[it].toByte() }
private fun twoBytes(value: Int) = bytesOf(value shr 8, value and 0xFF)
private fun withLength(message: ByteArray) = twoBytes(message.size) + message
