/*
 * Types Japanese words into the studio's fields the way an input method does, with keys such as
 * Escape falling in the middle of a composition. The resulting names and values show whether such
 * a key was wrongly taken for a command: a field would then have been emptied, left or closed. The
 * first test goes through naming and editing fields, the second through search fields, which must
 * also keep the focus.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { compose, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('whoever composes words types on in every field, and no key of theirs edits the film', async () => {
  const { page } = await studio.open()
  await page.getByRole('button', { name: 'Widescreen 1920 × 1080' }).click()
  await page.getByLabel('Name', { exact: true }).fill('')
  await compose(page, 'なt', '夏', 'Escape')
  await compose(page, 'まつり', '祭り')
  await page.keyboard.press('Enter')
  // 夏 and 祭り join into one name only if the Escape of the first composition neither cleared the
  // field nor closed the dialog.
  await page.getByRole('tab', { name: '夏祭り', selected: true }).waitFor()

  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await compose(page, 'はな', '花')
  await compose(page, 'び', '火', 'Escape')
  await compose(page, 'たいかい', '大会', 'Process')
  // Pressed outside a composition, this one does end the editing of the text.
  await page.keyboard.press('Escape')
  await page.getByRole('gridcell', { name: '花火大会, ' }).waitFor()

  await page.getByRole('spinbutton', { name: 'Size', exact: true }).click()
  await compose(page, '８０', '８０')
  await page.keyboard.press('Enter')
  // Full-width digits have to be read as the number 80; the unit after it is left open.
  expect(await page.getByRole('spinbutton', { name: 'Size', exact: true }).inputValue()).toMatch(/^80/)

  for (const [kind, before] of [
    ['button', 'V1'],
    ['tab', '夏祭り'],
  ] as const) {
    await page.getByRole(kind, { name: before, exact: true }).dblclick()
    await compose(page, 'はなび', '花火')
    // The old name is typed again as part of the new one. It must appear once, as in 花火V1の大会,
    // which shows that the first composition replaced the selected name and the second was added
    // to it.
    await compose(page, 'たいかい', `${before}の大会`)
    await page.keyboard.press('Enter')
    await page.getByRole(kind, { name: `花火${before}の大会`, exact: true }).waitFor()
  }

  // The key that switches the input method lies where another keyboard has the one of the focus mode.
  await page.evaluate(() =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Zenkaku', code: 'Backquote', bubbles: true }),
    ),
  )
  // The event has the position of Backquote but another `key`, so a shortcut matched by position
  // alone would have hidden this field.
  expect(await page.getByRole('textbox', { name: 'Text' }).isVisible()).toBe(true)

  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByLabel('Name').fill('')
  await compose(page, 'なt', '夏', 'Escape')
  expect(await dialog.getByLabel('Name').inputValue()).toBe('夏')
})

test('words are looked for as they are composed, and no key of theirs closes what they are typed into', async () => {
  const { page } = await studio.open()
  const composes = async (field: Locator) => {
    await field.click()
    await compose(page, 'なt', '夏', 'Escape')
    await compose(page, 'まつり', '祭り')
    // The locator matches only while the field has the focus; had a key moved it away, the read
    // would time out.
    expect(await field.and(page.locator(':focus')).inputValue()).toBe('夏祭り')
  }
  await startProject(page, 'Summer')
  // A locator must match a single element, so this also requires one search field on the page at a
  // time.
  await composes(page.getByRole('searchbox'))
  await page.getByRole('button', { name: 'Effects', exact: true }).click()
  await composes(page.getByRole('searchbox'))
  await page.getByRole('button', { name: 'Project menu' }).click()
  await page.getByRole('menuitem', { name: 'Keyboard shortcuts' }).click()
  await composes(page.getByRole('dialog').getByRole('searchbox'))
  // Without a composition Escape closes the dialog, which would otherwise cover the tab clicked
  // next.
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('link', { name: 'Projects', exact: true }).first().click()
  await composes(page.getByRole('searchbox', { name: 'Search projects' }))
})
