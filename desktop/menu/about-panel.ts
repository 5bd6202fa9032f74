/*
 * Prepares the About box in two steps: the icon is read from disk once, at the start, and the
 * returned function builds a new box from it at each call.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { BUILT_PAGES } from '@/headless/paths'
import { version } from '../../package.json'
import type { DesktopShell, MessageBox } from '../shell/desktop-shell'

const ICON = join(BUILT_PAGES, 'icons', 'icon-192.png')

/** What the About box tells of this build. The start fails without the icon, which every build has. */
export function aboutPanelOptions(
  { profileName, marketingOrigin, copyright }: BuildInfo,
  shell: Pick<DesktopShell, 'engine'>,
  icon = ICON,
): () => MessageBox {
  const picture = readIcon(icon)
  return () => ({
    type: 'info',
    message: profileName,
    detail: [`Version ${version}`, shell.engine, copyright].filter(Boolean).join('\n'),
    icon: `data:image/png;base64,${picture.toString('base64')}`,
    ...(marketingOrigin && { link: marketingOrigin }),
    buttons: ['OK'],
    defaultButton: 0,
    cancelButton: 0,
  })
}

function readIcon(file: string): Buffer {
  try {
    const picture = readFileSync(file)
    // An empty file falls through to the same error as one that can't be read.
    if (picture.length > 0) return picture
  } catch {}
  throw new Error('The Quobrix application icon is missing.')
}
