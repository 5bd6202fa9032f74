export const changelog = { initialRelease: 'Erste Version' }

export default { changelog }
