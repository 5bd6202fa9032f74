import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'

const FOLDER = import.meta.dirname

/** All share one page: what a second file says of a name also changes the first one's element. */
it('has each class styled by one file', () => {
  const fileOf = new Map<string, string>()
  const files = readdirSync(FOLDER, { recursive: true, encoding: 'utf8' }).filter((file) =>
    file.endsWith('.css'),
  )
  const shared = files.flatMap((file) => {
    const styles = readFileSync(join(FOLDER, file), 'utf8')
    const names = Array.from(styles.matchAll(/^\.[\w-]+(?= \{$)/gm), ([name]) => name)
    for (const name of names) fileOf.set(name, fileOf.get(name) ?? file)
    return names.filter((name) => fileOf.get(name) !== file)
  })
  expect(fileOf.size).toBeGreaterThan(500)
  expect(shared).toEqual([])
})
