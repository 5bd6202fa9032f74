/** A menu that closes gives the focus back; only then can a field take it. */
export function afterMenu(run: () => void): void {
  if (document.querySelector('[role="menu"]')) requestAnimationFrame(() => afterMenu(run))
  else setTimeout(run)
}
