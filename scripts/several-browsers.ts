/*
 * Spreads the pages of a test project over several browsers while Vitest sees a single provider.
 * The subclass holds a row of ordinary providers, gives a session to one of them when its page
 * opens, and sends later calls for that session to the same one. `openPage` therefore has to come
 * before the other calls for a session.
 */
import { PlaywrightBrowserProvider, playwright } from '@vitest/browser-playwright'

type Options = NonNullable<Parameters<typeof playwright>[0]>
type Project = ConstructorParameters<typeof PlaywrightBrowserProvider>[0]

/**
 * All pages of one browser draw through one GPU process, which the processor stands in for here: many of them wait for
 * each other. Files go to whichever page is free, as with one browser.
 */
export function severalBrowsers(count: number, options: Options) {
  return {
    ...playwright(options),
    // Only the factory is exchanged; the rest of the ordinary provider's settings stay as they
    // are.
    providerFactory: (project: Project) => new SeveralBrowsers(project, options, count),
  }
}

class SeveralBrowsers extends PlaywrightBrowserProvider {
  readonly #browsers: readonly PlaywrightBrowserProvider[]
  readonly #browserOf = new Map<string, PlaywrightBrowserProvider>()

  constructor(project: Project, options: Options, count: number) {
    super(project, options)
    this.#browsers = Array.from({ length: count }, () => new PlaywrightBrowserProvider(project, options))
  }

  override openPage(...[sessionId, ...rest]: Parameters<PlaywrightBrowserProvider['openPage']>) {
    // A known session returns to its browser, a new one takes the next in turn: with three
    // browsers the first four sessions go to 0, 1, 2 and 0. Entries are not removed, so the size
    // of the map counts the sessions opened so far.
    const browser =
      this.#browserOf.get(sessionId) ?? this.#browsers[this.#browserOf.size % this.#browsers.length]!
    this.#browserOf.set(sessionId, browser)
    return browser.openPage(sessionId, ...rest)
  }

  override getPage(sessionId: string) {
    return this.#find(sessionId).getPage(sessionId)
  }

  override getCommandsContext(sessionId: string) {
    return this.#find(sessionId).getCommandsContext(sessionId)
  }

  override getCDPSession(sessionId: string) {
    return this.#find(sessionId).getCDPSession(sessionId)
  }

  override async close() {
    // The base class is a provider in its own right and is closed along with the others.
    await Promise.all([super.close(), ...this.#browsers.map((browser) => browser.close())])
  }

  #find(sessionId: string): PlaywrightBrowserProvider {
    const browser = this.#browserOf.get(sessionId)
    if (!browser) throw new Error(`No browser has the page ${sessionId}.`)
    return browser
  }
}
