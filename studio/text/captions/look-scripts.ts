/** Page code of a code layer: it runs in the scene, not here. */
interface LookScript {
  /**
   * Every look here puts PAGE_CSS first and its own rules behind it, so a later rule for the same
   * selector wins: the kinetic look's gap of 0 replaces the shared gap of 0.1em and 0.28em. Keep
   * that order when you add a look.
   */
  css: string
  /**
   * PAGE_SCRIPT followed by the look's own style function. The shared part calls style by name for
   * each word of the page, so both must stay in one script and each look must declare it. Times
   * are in seconds. A word that starts 0.5 after the last one ended joins its page if there is
   * room, while one that starts 0.9 after it opens a new page; the old page is then gone 0.4 after
   * its last word, and the screen stays empty until the new one begins.
   */
  javascript: string
}

/**
 * The lengths in em follow the font size that the script sets on #captions from the size control:
 * at 65 px the gap between words is about 18 px. That gap stands in for the spaces, since the
 * script puts the spans side by side with no text between them.
 */
const PAGE_CSS = `#captions {
  position: absolute;
  inset: 0;
  display: flex;
  flex-wrap: wrap;
  align-content: center;
  justify-content: center;
  gap: 0.1em 0.28em;
  padding: 0 6%;
  color: #fff;
  text-align: center;
  line-height: 1.1;
}
#captions span {
  display: inline-block;
  white-space: pre;
}`

/** Shows one page of words at a time and calls \`style(span, word, time)\` for each word of it. */
const PAGE_SCRIPT = `const PAUSE_SECONDS = 0.8
const LINGER_SECONDS = 0.4
const captions = document.getElementById('captions')

function pagesOf(words, perPage) {
  const pages = []
  for (const word of words) {
    const page = pages.at(-1)
    const isOpen = page && page.length < perPage && word.start - page.at(-1).end < PAUSE_SECONDS
    if (isOpen) page.push(word)
    else pages.push([word])
  }
  return pages
}

function ease(seconds, duration) {
  const progress = Math.min(1, Math.max(0, seconds / duration))
  return 1 - (1 - progress) ** 3
}

globalThis.renderGraphicFrame = ({ time, controls, inputs }) => {
  const page = pagesOf(inputs?.words ?? [], controls.perPage).findLast((words) => words[0].start <= time)
  const isOver = !page || time > page.at(-1).end + LINGER_SECONDS
  captions.style.fontSize = controls.size + 'px'
  captions.replaceChildren(
    ...(isOver ? [] : page).map((word, index) => {
      const span = document.createElement('span')
      span.textContent = word.text
      style(span, word, time, index)
      return span
    }),
  )
}`

/** Each word jumps up as it is said. */
export const popLook: LookScript = {
  css: `${PAGE_CSS}
#captions { font-family: 'Hubot Sans'; font-weight: 900; text-transform: uppercase; text-shadow: 0 0.06em 0.2em #000a; }`,
  javascript: `${PAGE_SCRIPT}

function style(span, word, time) {
  const age = time - word.start
  const arrived = ease(age, 0.18)
  span.style.opacity = age < 0 ? 0 : 1
  span.style.scale = 0.4 + 0.6 * arrived + 0.18 * Math.sin(Math.PI * arrived)
  if (age >= 0 && time < word.end) span.style.color = '#ffe14d'
}`,
}

/** A colour runs through the line with the voice. */
export const sweepLook: LookScript = {
  css: `${PAGE_CSS}
#captions { font-family: 'Inter'; font-weight: 700; filter: drop-shadow(0 0.08em 0.16em #000a); }
#captions span { background-clip: text; color: transparent; }`,
  javascript: `${PAGE_SCRIPT}

function style(span, word, time) {
  const said = 100 * Math.min(1, Math.max(0, (time - word.start) / Math.max(0.01, word.end - word.start)))
  span.style.backgroundImage = 'linear-gradient(90deg, #fff ' + said + '%, #ffffff70 ' + said + '%)'
}`,
}

/** Large words rise into place, every other one in a serif. */
export const kineticLook: LookScript = {
  css: `${PAGE_CSS}
#captions { flex-direction: column; align-items: center; gap: 0; font-family: 'Hubot Sans'; font-weight: 900; text-shadow: 0 0.05em 0.2em #000a; }
#captions span:nth-child(even) { font-family: 'Junicode'; font-weight: 400; font-style: italic; font-size: 1.15em; }`,
  javascript: `${PAGE_SCRIPT}

function style(span, word, time, index) {
  const arrived = ease(time - word.start + 0.08, 0.3)
  span.style.opacity = arrived
  span.style.translate = (index % 2 ? -1 : 1) * (1 - arrived) * 0.6 + 'em ' + (1 - arrived) * 0.5 + 'em'
}`,
}
