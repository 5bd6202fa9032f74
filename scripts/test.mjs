// @ts-check
import { installPackages, runScript } from './setup.mjs'

installPackages()
const chosen = process.argv.slice(2)
if (chosen.length === 0) runScript('build')
runScript('vitest', chosen)
