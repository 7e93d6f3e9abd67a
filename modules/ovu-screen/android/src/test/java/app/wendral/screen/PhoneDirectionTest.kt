package app.wendral.screen

fun main() {
  check(isArabicFirst(listOf("fr", "ar", "en")))
  check(!isArabicFirst(listOf("en", "ar")))
  check(!isArabicFirst(listOf("fa")))
}
