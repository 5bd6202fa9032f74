// @ts-check
import { installPackages, runScript } from './setup.mjs'

installPackages()
const chosen = process.argv.slice(2)
if (chosen.length > 0) {
  runScript('vitest', chosen)
} else {
  runScript('build')
  // One after the other: browsers that share the processor with everything else miss their time limits.
  for (const project of ['node', 'page', 'e2e']) runScript('vitest', ['--project', project])
}
