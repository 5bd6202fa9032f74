import type { PageFiles } from './page-files'

/** All that the desktop host asks of the program that shows its windows. Tests answer with a shell in memory. */
export interface DesktopShell {
  /** The product's name and major version, as in "Chromium 143". */
  readonly engine: string
  /** Opens the studio's window and loads the address in it. */
  openWindow(options: StudioWindowOptions): Promise<StudioWindow>
  /** A page that nobody sees, with storage of its own that ends with it. */
  openHiddenPage(options: { width: number; height: number }): Promise<HiddenPage>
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

export interface StudioWindowOptions {
  url: string
  title: string
  width: number
  height: number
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
}

/** What happens in a hidden page. */
export interface HiddenPageEvents {
  console: { type: 'error' | 'log'; text: string }
  pageerror: Error
  download: { url: string; path(): Promise<string> }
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
  /** Takes the question away; it then counts as closed. */
  signal?: AbortSignal
}

export interface MessageBoxAnswer {
  button: number
  isChecked: boolean
}
