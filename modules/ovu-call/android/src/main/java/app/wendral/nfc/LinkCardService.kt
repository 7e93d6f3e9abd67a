package app.wendral.nfc

import android.nfc.cardemulation.HostApduService
import android.os.Bundle

/** The phone as a card. Nobody learns from a phone in a pocket whose it is. */
class LinkCardService : HostApduService() {
  private var card: LinkCard? = null

  override fun processCommandApdu(command: ByteArray, extras: Bundle?): ByteArray {
    val link = Touch.link?.takeIf { Touch.isInFront }
    val open = card ?: link?.let { LinkCard(it, packageName) }
    card = open
    return open?.answer(command) ?: byteArrayOf(0x6A, 0x82.toByte())
  }

  override fun onDeactivated(reason: Int) {
    if (card?.isRead == true) Touch.readInTurn()
    card = null
  }
}
