import { type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'

/** Puts a part of the editor into the title bar of the window. */
export function TitleBarSlot({ slot, children }: { slot: 'menu-host' | 'actions'; children: ReactNode }) {
  const [host] = useState(() => document.querySelector(`.quobrix-titlebar-${slot}`))
  return host && createPortal(children, host)
}
