package app.wendral.share

private const val LONGEST_NAME = 255
private const val UNKNOWN_TYPE = "application/octet-stream"

/**
 * The number is a user of the phone. Any other sign could hide a provider's name here
 * and not from whoever opens the address.
 */
private val ADDRESS = Regex("""content://(?:\d+@)?([A-Za-z0-9._-]+)/.+""")
private val TYPE = Regex("""[\w.+-]+/[\w.+-]+""")

private fun providerOf(address: String) = ADDRESS.matchEntire(address)?.groupValues?.get(1)

/** The addresses that others name, without those by which they would read our files. */
internal class SharedFiles(named: List<String>, ownProviders: Set<String>) {
  val addresses = named.filter { address -> providerOf(address)?.let { it !in ownProviders } == true }

  /** On today's Android, links to files lead to the application's own alone. */
  val blocked = named.count { it.startsWith("file:") || providerOf(it) in ownProviders }
}

/** What is left of a name is that of a file, and not of a place. */
internal fun plainName(name: String?): String? =
  name?.substringAfterLast('/')
    ?.filterNot(Char::isISOControl)
    ?.trim()
    ?.takeLast(LONGEST_NAME)
    ?.ifEmpty { null }

internal fun firstType(vararg types: String?): String =
  types.firstOrNull { it != null && TYPE.matches(it) }?.lowercase() ?: UNKNOWN_TYPE
