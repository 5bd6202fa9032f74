/*
 * Gives each test its own temporary folder, filled from a map of relative paths to contents.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** A folder with these files, records as JSON; it goes when the test ends. */
export function makeFolder(files: Readonly<Record<string, string | Uint8Array | object>> = {}): string {
  const folder = mkdtempSync(join(tmpdir(), 'quobrix-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  for (const [name, content] of Object.entries(files)) {
    const file = join(folder, name)
    mkdirSync(dirname(file), { recursive: true })
    // Strings and bytes are written unchanged, which lets a test plant damaged JSON such as `{
    // damaged`; other objects are serialized.
    const isData = typeof content === 'string' || content instanceof Uint8Array
    writeFileSync(file, isData ? content : JSON.stringify(content))
  }
  return folder
}
