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

interface HiddenPageOptions {
  width: number
  height: number
  /** An HTTP proxy that every request goes through, also those to this computer. */
  proxy?: string
}

/** A page that nobody sees. Its storage ends with it, and it can download nothing. */
export interface HiddenPage {
  load(url: string): Promise<void>
  /** Runs the expression as a gesture of the person and answers its value. */
  evaluate(expression: string, options?: { isolated?: boolean }): Promise<unknown>
  /** The visible area in pixels of the page. */
  screenshot(format: 'png' | 'jpeg', quality?: number): Promise<Uint8Array>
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
