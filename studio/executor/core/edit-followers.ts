const followers = new Set<Promise<void>>()

/** For what the editor adds to an edit by itself, such as captions. It must not reject. */
export function followEdit(work: Promise<void>): void {
  followers.add(work)
  void work.then(() => followers.delete(work))
}

/** An agent hears of an edit, and begins the next, once all of the last is there. */
export async function editsFollowed(): Promise<void> {
  // Followers look at an edit once it is whole.
  await Promise.resolve()
  while (followers.size > 0) await Promise.all(followers)
}
