// @ts-check
import { buildWhatChanged, installPackages } from './setup.mjs'

installPackages()
buildWhatChanged()
// Must happen before the import, so that the command line finds `studio` ahead of the given
// arguments.
process.argv.splice(2, 0, 'studio')
await import('../cli/quobrix.mjs')
