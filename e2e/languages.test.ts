/*
 * Drives the studio in a browser in German, Japanese and Turkish and looks for English left on the
 * page and for text cut off at the right. englishOnly compares the English texts with those of the
 * tested language and yields the set that must not show up, while wordsOf and cutWordsOf read the
 * page as it is at that moment. The long test therefore repeats both checks after many of its
 * steps. A second test expects a refused folder to be explained in German.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import german from '@/locales/de'
import japanese from '@/locales/ja'
import { findText, type TextTree } from '@/locales/text-tree'
import turkish from '@/locales/tr'
import english from '@/locales/whole-en'
import { connectDesktop, homeOfTests } from './desktop-host'
import { openSection, studioOfTests } from './studio'

const studio = studioOfTests()
const home = homeOfTests()

test.each([
  ['de-DE', german],
  ['ja-JP', japanese],
  ['tr-TR', turkish],
])(
  'in %s a film is made from home to its file without a word of English, and none is cut off in a small window',
  async (locale, texts) => {
    const { page } = await studio.open('/', { locale, viewport: { width: 1024, height: 640 } })
    const text = (key: string) => findText(texts, key)!
    const foreign = englishOnly(texts)
    const speaksIt = async () => {
      // Whole trimmed texts are compared, so an English label inside a longer string does not
      // match. Comparing with an empty list makes a failure name the words.
      expect(await wordsOf(page).then((words) => words.filter((word) => foreign.has(word)))).toEqual([])
      expect(await cutWordsOf(page)).toEqual([])
    }

    await page.getByRole('button', { name: `${text('projects.frames.widescreen')} 1920 × 1080` }).click()
    await speaksIt()
    await page.getByLabel(text('projects.form.name'), { exact: true }).fill('Liman')
    await page.keyboard.press('Enter')
    await page.getByRole('tab', { name: 'Liman', selected: true }).waitFor()

    await page.getByRole('button', { name: text('editor.addLayer.title') }).click()
    await speaksIt()
    await page.getByRole('menuitem', { name: text('editor.addLayer.Text') }).click()
    await page
      .getByRole('textbox', { name: text('editor.textSection.text') })
      .and(page.locator(':focus'))
      .waitFor()
    // Keys go to whatever has the focus, so the text box must be focused first. A digit adds no
    // word, and texts of one character are never in the set.
    await page.keyboard.type('1')
    await page.keyboard.press('Escape')
    // One second is film enough.
    await page.keyboard.press('Shift+ArrowRight')
    await page.keyboard.press('o')
    await openSection(page, text('editor.panels.effects'))
    await page.getByRole('button', { name: text('editor.inspector.addEffect') }).click()
    await speaksIt()
    await page.getByRole('menuitem', { name: text('effects.categories.blur') }).click()
    await speaksIt()
    await page.getByRole('menuitem').last().click()
    await speaksIt()

    await page.getByRole('button', { name: 'V1', exact: true }).click({ button: 'right' })
    await page.getByRole('menuitem', { name: text('timeline.trackMenu.group'), exact: true }).click()
    await page
      .getByRole('textbox', { name: text('timeline.trackMenu.name') })
      .and(page.locator(':focus'))
      .press('Enter')
    await speaksIt()
    await page.keyboard.press('Shift+Slash')
    await page.getByRole('dialog', { name: text('editor.shortcutsDialog.title') }).waitFor()
    await speaksIt()
    await page.keyboard.press('Escape')

    await page.getByRole('button', { name: text('export.dialog.title'), exact: true }).click()
    const dialog = page.getByRole('dialog', { name: text('export.dialog.title') })
    await dialog.getByLabel(text('export.settings.size')).click()
    await speaksIt()
    await page.getByRole('option', { name: '854 × 480' }).click()
    await dialog.getByRole('button', { name: text('export.dialog.start'), exact: true }).click()
    const save = page.getByRole('button', { name: text('export.dialog.download') })
    // Zero turns off Playwright's own timeout, since an export takes as long as the machine needs.
    await save.waitFor({ timeout: 0 })
    await speaksIt()
    // Listening starts before the click; a download that began earlier than the listener would be
    // missed.
    const download = page.waitForEvent('download')
    await save.click()
    expect((await download).suggestedFilename()).toBe('Liman.mp4')
  },
)

test('the window says in German which folder it cannot take', async () => {
  const folder = join(home, 'Films')
  // Without the recursive option mkdir makes only the last folder, so Films must already exist in
  // home.
  await mkdir(join(folder, 'Quobrix Studio'))
  await writeFile(join(folder, 'Quobrix Studio', 'letter.txt'), 'Dear all')
  const { page } = await studio.open('/', { locale: 'de-DE' })
  await connectDesktop(page, { home, picks: [folder] })
  await page.reload()
  await page.getByRole('button', { name: findText(german, 'auth.workspaceChoose')! }).click()
  await page.getByText(findText(german, 'errors.unmanagedFiles')!).waitFor()
})

/** Texts that say something else in the other language; a single letter is also what a key is called. */
/** Keyboards of other languages have these printed on them as well. */
const KEY_CAPS = ['Home', 'End']

function englishOnly(texts: TextTree): ReadonlySet<string> {
  // A text counts as the language's own wherever it stands in the tree: a word spelled alike in
  // both, even under different keys, is no sign of English.
  const own = new Set([...leavesOf(texts), ...KEY_CAPS])
  return new Set(leavesOf(english).filter((text) => text.length > 1 && !own.has(text)))
}

function leavesOf(tree: TextTree): string[] {
  return Object.values(tree).flatMap((node) => (typeof node === 'string' ? node : leavesOf(node)))
}

/** What is seen, read aloud or told by a tooltip. */
function wordsOf(page: Page): Promise<string[]> {
  // An element gives only its direct text nodes, so a text is not reported again for each
  // ancestor. Blank nodes leave empty strings, which the set of English texts cannot hold. Missing
  // attributes become empty lists and vanish.
  return page.evaluate(() =>
    [...document.querySelectorAll('body *')].flatMap((element) => [
      ...[...element.childNodes].flatMap((node) =>
        node instanceof Text ? (node.textContent ?? '').trim() : [],
      ),
      ...['aria-label', 'data-tooltip', 'title', 'placeholder'].flatMap(
        (name) => element.getAttribute(name) ?? [],
      ),
    ]),
  )
}

/** What ends at the edge of a box that nobody can scroll. The times of a ruler go on behind it. */
function cutWordsOf(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const isCut = (text: Node): boolean => {
      const place = document.createRange()
      place.selectNodeContents(text)
      // A range measures the text itself, even the part a box hides. Width 0 means that it takes
      // no room, as with blanks between tags.
      const { left, right, width } = place.getBoundingClientRect()
      if (width === 0 || !text.parentElement!.checkVisibility({ opacityProperty: true })) return false
      for (let box = text.parentElement; box; box = box.parentElement) {
        const { overflow } = getComputedStyle(box)
        if (/auto|scroll/.test(overflow) || box.matches('svg, select, .quobrix-ruler-scale')) return false
        // Some words are for screen readers alone.
        if (overflow !== 'visible' && box.clientWidth > 1) {
          // With the edge at 200, text from 150 to 230 is cut; text from 210 to 260 is left out
          // and not reported. Text ending at 200.6 is within the tolerance of one pixel, and the
          // walk goes on to the next box outside.
          const edge = box.getBoundingClientRect().right
          // What lies wholly behind the edge was left out for want of room.
          if (right > edge + 1) return left < edge
        } else if (overflow !== 'visible') return false
      }
      return false
    }
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    const cut: string[] = []
    while (texts.nextNode()) if (isCut(texts.currentNode)) cut.push(texts.currentNode.textContent!)
    return cut
  })
}
