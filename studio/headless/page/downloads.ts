const links = new Map<string, HTMLAnchorElement>()

/** Starts the download of a file that was made in the page; its link stays for another click. */
export function offerDownload(fileName: string, data: Blob): void {
  const earlier = links.get(fileName)
  if (earlier) {
    URL.revokeObjectURL(earlier.href)
    earlier.remove()
  }
  const link = document.createElement('a')
  link.href = URL.createObjectURL(data)
  link.download = fileName
  link.textContent = fileName
  document.body.append(link)
  links.set(fileName, link)
  link.click()
}

export function downloadUrl(fileName: string): string | undefined {
  return links.get(fileName)?.href
}

/** False when no such file was made. */
export function redownload(fileName: string): boolean {
  const link = links.get(fileName)
  link?.click()
  return link !== undefined
}
