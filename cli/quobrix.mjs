#!/usr/bin/env node
// @ts-check
import { existsSync } from 'node:fs'

/** npm links a command once for all times, so it has to be there before the first build. */
const program = new URL('../dist/quobrix.js', import.meta.url)
if (existsSync(program)) {
  await import(program.href)
} else {
  console.error('quobrix is not built yet. Run "npm ci" and "npm run build" first.')
  process.exitCode = 1
}
