/*
 * Runs the page's storage modules against a real `WorkspaceBroker` in one test process, with no
 * window and no network. `startBroker` makes the host, and `loadPage` puts it behind the globals
 * that page code calls, then imports the page modules anew. The globals belong to the process, so
 * the page loaded last decides which broker answers.
 */
import { openAsBlob } from 'node:fs'
import { basename, join } from 'node:path'
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { accountKey } from '@quobrix/desktop-bridge/native-storage'
import { vi } from 'vitest'
import type { PageFiles } from '../shell/page-files'
import { WorkspaceBroker, type WorkspaceBrokerOptions } from './workspace-broker'

/**
 * It has to be absolute, since `loadPage` builds a `Request` from the address.
 */
const ORIGIN = 'http://quobrix.localhost'

/** For tests: a host whose person picks what `picks` holds. */
export function startBroker(
  home: string,
  options: Partial<WorkspaceBrokerOptions> = {},
): { broker: WorkspaceBroker; picks: string[] } {
  const picks: string[] = []
  const broker = new WorkspaceBroker({
    verifyUser: async () => 'local',
    realm: 'local',
    registryDirectory: join(home, 'registry'),
    fileAddress: `${ORIGIN}/files/`,
    // Hands over what is queued and empties the same array the test holds. Each pick is answered
    // once, and a test has to push into `picks` before the page asks.
    pickPaths: async () => picks.splice(0),
    ...options,
  })
  return { broker, picks }
}

/** A page that was just loaded beside that host, with the person's account open. */
export async function loadPage(broker: WorkspaceBroker) {
  // Drops the cached modules so that the imports below start without the state of an earlier page.
  vi.resetModules()
  globalThis.quobrixDesktop = { storage: (request) => broker.handle(request) } as DesktopBridge
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => broker.read(new Request(url, init)))
  vi.stubGlobal('document', { createElement: () => ({}) })
  const { openAccount } = await import('@/storage/session')
  const account = openAccount({
    userId: 'local',
    realm: 'local',
    key: await accountKey('local', 'local'),
  })
  return {
    account,
    ...(await import('@/storage/workspace/active-workspace')),
    ...(await import('@/storage/workspace/handle-registry')),
    ...(await import('@/storage/workspace/media-records')),
    ...(await import('@/storage/workspace/native-storage')),
    ...(await import('@/storage/workspace/personal-workspace')),
    ...(await import('@/storage/workspace/project-list')),
    ...(await import('@/storage/workspace/projects')),
    ...(await import('@/storage/workspace/system-picker')),
    ...(await import('@/storage/workspace/workspace-files')),
    ...(await import('@/storage/library/media-files')),
  }
}

/** As the window does it: the page's file field gets a file that is read from the disk. */
export const diskFiles: PageFiles = {
  async pathsOf() {
    return []
  },
  async place(key, path) {
    const file = new File([await openAsBlob(path)], basename(path))
    // The page must have put its field under this key before; otherwise this throws.
    Object.assign(globalThis.quobrixFiles!.get(key)!, { files: [file] })
  },
}
