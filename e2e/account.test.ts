/*
 * Drives the studio in a browser through what depends on an account: signing in and out, a session
 * that ends, the handover to the desktop app, paid pictures and stock photos. One account service
 * stands behind the generation service, whose handler serves the studio, so the tests share its
 * state. Tests that aren't about signing in set the session directly and then dismiss the privacy
 * prompt.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { AccountService } from './account-service'
import { generationService, PICTURE } from './generation-service'
import { addText, middleOf, showsTime, startProject, studioOfTests, turnAutosaveOff } from './studio'

const service = new AccountService()
const generations = generationService(service.handle)
const studio = studioOfTests(generations.handle)

const STATE = 'abcdefghij-0123456789'
/**
 * An S256 challenge is a SHA-256 hash in base64url: 32 bytes give 43 characters without padding,
 * hence the 43 letters.
 */
const REQUEST = `client_id=quobrix-desktop&state=${STATE}&code_challenge=${'c'.repeat(43)}&code_challenge_method=S256`

// Only the flag is reset. Transfers and deliveries stay from test to test, so a test that counts
// on the first transfer needs to be the first to cause one.
beforeEach(() => {
  service.isSignedIn = false
})

test('a person signs in, says what may be sent, changes the settings and signs out', async () => {
  const { page } = await studio.open()
  await signIn(page)
  const prompt = page.getByRole('dialog', { name: 'Help improve Quobrix Studio?' })
  await prompt.waitFor()
  expect(await prompt.getAttribute('class')).toContain('quobrix-dashboard-portal')
  // Escape must not count as an answer: the button in the prompt is still there to be pressed
  // afterwards.
  await page.keyboard.press('Escape')
  await prompt.getByRole('button', { name: 'Not now' }).click()
  await prompt.waitFor({ state: 'detached' })

  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Privacy' }).click()
  const errors = page.getByRole('switch', { name: 'Error reports' })
  expect(await errors.isChecked()).toBe(false)
  await errors.click()
  // The reload proves that both the choice and the open tab were kept, and that switching on error
  // reports left usage off.
  await page.reload()
  await page.getByRole('tab', { name: 'Privacy', selected: true }).waitFor()
  expect(await errors.isChecked()).toBe(true)
  expect(await page.getByRole('switch', { name: 'Usage' }).isChecked()).toBe(false)

  await page.getByRole('tab', { name: 'Account' }).click()
  await page.getByText('ada@example.com').waitFor()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('heading', { name: 'Sign in to Quobrix Studio' }).waitFor()
  expect(service.isSignedIn).toBe(false)
})

test('when the session runs out, the last change is saved before the studio asks for a new one', async () => {
  // The session lasts one hour, which the clock below jumps past.
  service.signIn(1)
  const { page } = await studio.open()
  await page.getByRole('button', { name: 'Not now' }).click()
  await turnAutosaveOff(page)
  // Installed before the reload, so that the page sets its timers on the controlled clock from the
  // start.
  await page.clock.install()
  await page.reload()
  await startProject(page, 'Harbour')
  await addText(page)
  // The service has to refuse the session as well, since it doesn't look at the expiry when it
  // answers.
  service.isSignedIn = false
  // This is 61 minutes, one more than the session has.
  await page.clock.fastForward('01:01:00')
  await page.getByRole('heading', { name: 'Sign in to Quobrix Studio' }).waitFor()

  await signIn(page)
  await page.getByRole('link', { name: 'Open Harbour' }).click()
  // With autosave off, the five seconds of the added text are there only if the change was saved
  // when the session ended.
  await showsTime(page, 'Duration', '00:00:05:00')
})

test('the browser signs the desktop app in, and only when it was asked to', async () => {
  const { page } = await studio.open(`/sign-in/desktop?${REQUEST}&desktop_transport=dev-ipc`)
  // Listening has to begin before the button is pressed, or the link to the desktop app would be
  // missed.
  const links = await linksOfPage(page)
  await page.getByRole('heading', { name: 'Sign in to the desktop app' }).waitFor()
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('heading', { name: 'You’re signed in' }).waitFor()
  // The token is the service's code, one/time, with its slash encoded, followed by a dot and the
  // state of the request.
  const link = `quobrix-studio://auth/callback#token=one%2Ftime.${STATE}`
  expect(links).toContain(link)
  expect(service.transfers[0]).toMatchObject({ account: 'ada' })
  expect(service.transfers[0]!.query.get('state')).toBe(STATE)

  // The person is signed in by now and the address claims to come back from Google, but with a
  // state that this browser never began with. The page must ask with a button instead of handing
  // out a second link.
  const forged = REQUEST.replace(STATE, 'somebody-elses-state')
  await page.goto(`/sign-in/desktop?${forged}&desktop_oauth=return&desktop_transport=dev-ipc`)
  await page.getByRole('button', { name: 'Continue as Ada Lovelace' }).waitFor()
  // Ordinary page loads are recorded too, so they are left out before comparing.
  expect(links.filter((url) => !url.startsWith('http'))).toEqual([link])
  // A build for people knows no local way, whatever the address says.
  expect(service.deliveries).toEqual([])

  // The request already holds a state, so this address carries two of them and is refused as
  // ambiguous.
  await page.goto(`/sign-in/desktop?${REQUEST}&state=twice`)
  await page.getByRole('alert').getByText('This sign-in link is not valid').waitFor()
})

test('a signed-in person pays for a picture, which lands on the timeline', async () => {
  service.signIn()
  const { page, messages } = await studio.open()
  await page.getByRole('button', { name: 'Not now' }).click()
  await startProject(page, 'Harbour')
  await page.getByTestId('editor-panel-rail').getByRole('button', { name: 'Create' }).click()
  await page.getByRole('textbox', { name: 'Prompt' }).fill('A quiet harbour')
  await page.getByRole('button', { name: 'Generate · 4 credits' }).click()
  const duration = page.getByLabel('Duration', { exact: true })
  await duration.filter({ hasText: '00:00:03:00' }).waitFor()
  // One press must lead to exactly one payment.
  expect(generations.paid).toHaveLength(1)
  expect(messages).toEqual([])
})

test('a stock photo is put on the timeline by a press, and wherever it is dragged', async () => {
  service.signIn()
  const { page } = await studio.open()
  await page.getByRole('button', { name: 'Not now' }).click()
  await startProject(page, 'Harbour')
  const link = 'https://images.pexels.com/1.png'
  const src = { original: link, medium: link }
  const photo = { id: 1, url: link, width: 32, height: 18, alt: 'Pier', photographer: 'Sam Shore', src }
  // Both the search and the picture are answered here, so the test needs no network. The picture
  // comes from another origin and therefore carries a CORS header.
  await page.route('**/api/stock/*', (route) =>
    route.fulfill({ json: { photos: [photo], total_results: 1 } }),
  )
  await page.route(link, (route) =>
    route.fulfill({
      body: PICTURE,
      contentType: 'image/png',
      headers: { 'Access-Control-Allow-Origin': '*' },
    }),
  )
  await page.getByRole('group', { name: 'Groups' }).getByRole('button', { name: 'Stock' }).click()
  await page.getByRole('radio', { name: 'Photos' }).click()
  const tile = page.getByRole('button', { name: 'Add stock photo 1 to timeline' })
  await tile.click()
  const clip = page.locator('[data-timeline-item]', { hasText: 'Pier' })
  await clip.waitFor()

  const { x, y, width, height } = (await clip.boundingBox())!
  const from = await middleOf(tile)
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // Drops 150 pixels behind the end of the first clip, at the middle of its height. The steps send
  // moves in between, as a real drag does.
  await page.mouse.move(x + width + 150, y + height / 2, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => clip.count()).toBe(2)
  const second = (await clip.nth(1).boundingBox())!
  // The same top edge means the same track. A start more than 100 pixels behind the first clip
  // shows that the photo stayed where it was dropped and wasn't simply appended.
  expect([second.y, second.x > x + width + 100]).toEqual([y, true])
})

/** Every address that the page itself wants to go to, those of other programs too. */
async function linksOfPage(page: Page): Promise<string[]> {
  // The list is returned while still being filled: navigations that the page requests later appear
  // in it too.
  const links: string[] = []
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.enable')
  browser.on('Page.frameRequestedNavigation', ({ url }) => links.push(url))
  return links
}

async function signIn(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  // Waits for the start page, so that callers can go on without racing the redirects.
  await page.getByRole('heading', { name: 'What do you want to create today?' }).waitFor()
}
