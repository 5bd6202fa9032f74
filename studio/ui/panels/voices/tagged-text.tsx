/** A translated text in which one tag stands around the words of a link. */
export function TaggedText({ text, href }: { text: string; href: string }) {
  const [, before = text, words, after] = /^(.*?)<\w+>(.*?)<\/\w+>(.*)$/s.exec(text) ?? []
  return (
    <>
      {before}
      {words && (
        <a href={href} target="_blank" rel="noreferrer">
          {words}
        </a>
      )}
      {after}
    </>
  )
}
