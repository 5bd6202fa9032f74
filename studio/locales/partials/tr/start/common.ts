/**
 * Turkish words shared by many controls, so a change here shows wherever they are used.
 */
export default {
  common: {
    cancel: 'İptal',
    close: 'Kapat',
    color: 'Renk',
    delete: 'Sil',
    mixed: 'Karışık',
    more: 'Daha fazla',
    retry: 'Yeniden dene',
    tryAgain: 'Lütfen yeniden deneyin.',
    apply: 'Uygula',
  },
}
