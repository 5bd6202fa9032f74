import type { HeadlessToolbelt } from './settings'

/** This user's outside tools; nothing of them is read until one is wanted. */
export const lazyToolbelt: HeadlessToolbelt = {
  command: async (words) => (await load()).command(words),
  perform: async (request, folder) => (await load()).perform(request, folder),
  encodeFrames: async (...frames) => (await load()).encodeFrames(...frames),
}

async function load(): Promise<HeadlessToolbelt> {
  return (await import('./toolbelt')).toolbelt
}
