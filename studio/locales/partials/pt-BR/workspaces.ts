/**
 * Brazilian Portuguese texts for choosing where projects are stored, in the browser or in a
 * folder, and for moving them between the two. Entries ending in _one and _other are plural forms
 * picked by count, as in i18next, and share a base key. The grammar changes along with the number:
 * 1 gives "1 projeto. Limpar os dados do navegador o exclui.", while 3 gives "3 projetos" and "os
 * exclui". bringAlong_one leaves the number out because its wording already means a single
 * project. someLeft covers a move that leaves projects behind, and moveFailed says they are still
 * in the browser.
 */
export default {
  workspaces: {
    title: 'Onde ficam seus projetos',
    text: 'Em uma pasta sua, você pode vê-los, copiá-los e fazer backup deles.',
    browser: 'Este navegador',
    browserFacts_one: '{{count}} projeto. Limpar os dados do navegador o exclui.',
    browserFacts_other: '{{count}} projetos. Limpar os dados do navegador os exclui.',
    browserEmpty: 'Nenhum projeto',
    chosen: 'Pasta, escolhida {{time}}',
    isOpen: 'Em uso',
    choose: 'Escolher uma pasta…',
    forget: 'Remover {{name}} da lista',
    forgetHint: 'Remover da lista. A pasta fica como está.',
    bringAlong_one: 'Levar junto o projeto deste navegador',
    bringAlong_other: 'Levar junto os {{count}} projetos deste navegador',
    bringHere: 'Trazer para cá',
    copyHere: 'Copiar projetos de uma pasta…',
    copyHint:
      'Para projetos do Studio no seu navegador: escolha lá uma pasta para eles e depois selecione-a aqui. Eles também continuam lá.',
    noneInFolder: '“{{name}}” não contém projetos do Studio no seu navegador.',
    moving: 'Transferindo seus projetos',
    moved_one: '{{count}} projeto agora está em “{{name}}”',
    moved_other: '{{count}} projetos agora estão em “{{name}}”',
    someLeft_one: '{{count}} projeto ainda está neste navegador',
    someLeft_other: '{{count}} projetos ainda estão neste navegador',
    moveFailed: 'Seus projetos ainda estão neste navegador',
    otherVersion: 'A pasta já contém outra versão dele. Abra as duas e fique com a que precisar.',
    refused:
      'O Studio não pode usar “{{name}}”. Escolha a pasta de novo e permita o acesso, ou escolha outra.',
    noFolders:
      'Este navegador não consegue abrir pastas, então seus projetos ficam no armazenamento dele. No Chrome ou no Edge, eles podem ficar em uma pasta sua.',
    accessLost: {
      title: 'O Studio não pode mais usar “{{name}}”',
      text: 'Até você permitir de novo, nada pode ser salvo.',
    },
  },
}
