/** Test files share the storage of a browser: what one keeps there is none of the next one's business. */
localStorage.clear()
sessionStorage.clear()
