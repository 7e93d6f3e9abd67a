/** The same text always gets the same one of the choices. */
export function pickFor<Choice>(
  text: string,
  choices: readonly [Choice, ...Choice[]],
): Choice {
  let hash = 0;
  for (let index = 0; index < text.length; index += 1)
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  return choices[Math.abs(hash) % choices.length] ?? choices[0];
}
