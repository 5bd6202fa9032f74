import type { PageFiles } from './page-files'

/** All that the desktop host asks of the program that shows its windows. Tests answer with a shell in memory. */
export interface DesktopShell {
  /** The product's name and major version, as in "Chromium 143". */
  readonly engine: string
  /** Only where the program was packaged as an app that can be moved. */
  readonly application?: ApplicationBundle
  /** What the pages of the window that opens next may do; all else they are refused without a question. */
  allowPages(permissions: readonly PagePermission[]): void
  /** Opens the studio's window and loads the address in it. */
  openWindow(options: StudioWindowOptions): Promise<StudioWindow>
  openHiddenPage(options: HiddenPageOptions): Promise<HiddenPage>
  /** Forgets what the pages of that partition have stored, open ones included. */
  clearPartition(name: string): Promise<void>
  /** Answers the chosen paths, none when the person closed the question. */
  pickPaths(options: PickOptions): Promise<string[]>
  ask(question: MessageBox): Promise<MessageBoxAnswer>
  notify(notification: { title: string; body: string; onClick(): void }): void
  /** The mark on the program's icon; empty takes it away. */
  setBadge(text: string): void
  /** Opens the address in the person's own browser. */
  openLink(url: string): void
  /** Shows the file or folder in the system's file browser. */
  showPath(path: string): void
  /** Ends all windows and pages. */
  close(): Promise<void>
}

export interface ApplicationBundle {
  readonly path: string
  /** Whether it lies where people keep their apps. Only there it can update itself. */
  readonly isInApplications: boolean
  /** Asks before it replaces a copy there. Answers where the app is now; this one is still running and stays. */
  moveToApplications(mayReplace: (isRunning: boolean) => Promise<boolean>): Promise<string | undefined>
}

export type PagePermission = 'clipboardSanitizedWrite' | 'durableStorage' | 'notifications'

export interface StudioWindowOptions {
  url: string
  title: string
  width: number
  height: number
  /** Sent with every request to the address's host; no script can read them. */
  cookies?: Readonly<Record<string, string>>
}

export interface StudioWindow {
  readonly isFocused: boolean
  /** Without it the page copies large files instead of reading them from the disk. */
  readonly files?: PageFiles
  show(): void
  close(): Promise<void>
  /** The person wants to close the window; it stays until `close`. */
  onCloseRequest(listener: () => void): void
  onFocus(listener: () => void): () => void
  /** The page began a new document: it was loaded again or had to be replaced. */
  onDocument(listener: () => void): void
  onClosed(listener: () => void): void
  /** Whether the pages of the window's address may listen to the person. */
  allowMicrophone(isAllowed: boolean): Promise<void>
}

/** What happens in a hidden page. */
interface HiddenPageEvents {
  console: { type: 'error' | 'log'; text: string }
  pageerror: Error
  download: HiddenDownload
}

export interface HiddenDownload {
  url: string
  /** As the page suggests it. */
  fileName: string
  /** The saved file; fails with a download that doesn't complete. */
  path(): Promise<string>
}

/** A page that nobody sees. */
export interface HiddenPageOptions {
  width: number
  height: number
  /** Pages of one partition share their storage; without it, it is the page's own and ends with it. */
  partition?: string
  /** An HTTP proxy that every request goes through, also those to this computer. */
  proxy?: string
  /** The folder that takes the page's downloads; without it there are none. */
  downloads?: string
}

export interface HiddenPage {
  load(url: string): Promise<void>
  /** Runs the expression as a gesture of the person and answers its value. */
  evaluate(expression: string, options?: { isolated?: boolean }): Promise<unknown>
  /** The visible area in pixels of the page. */
  screenshot(format: 'png' | 'jpeg', quality?: number): Promise<Uint8Array>
  on<Name extends keyof HiddenPageEvents>(name: Name, listener: (event: HiddenPageEvents[Name]) => void): void
  close(): Promise<void>
}

export interface PickOptions {
  kind: 'folder' | 'file'
  title: string
  multiple?: boolean
  startIn?: string
}

export interface MessageBox {
  type: 'question' | 'info' | 'warning'
  message: string
  detail?: string
  buttons: readonly string[]
  /** Which button Enter presses, and which one closing the box. */
  defaultButton: number
  cancelButton: number
  checkbox?: string
  /** The address of a picture, and of a page to read on. */
  icon?: string
  link?: string
  /** Takes the question away; it then counts as closed. */
  signal?: AbortSignal
}

export interface MessageBoxAnswer {
  button: number
  isChecked: boolean
}
