/**
 * Brazilian Portuguese words for general reuse; retry is a button-style label, while tryAgain is a
 * sentence with its own full stop.
 */
export default {
  common: {
    cancel: 'Cancelar',
    close: 'Fechar',
    color: 'Cor',
    delete: 'Excluir',
    mixed: 'Vários',
    more: 'Mais',
    retry: 'Tentar de novo',
    tryAgain: 'Tente de novo.',
    apply: 'Aplicar',
  },
}
