/**
 * Brazilian Portuguese texts for app-wide trouble: pages that fail to load, crashed parts of the
 * screen, failed saves, full storage and project copies. Under routeError, the cause entries
 * explain what is wrong with a project file or the workspace folder, while the not-found entries
 * come as title and description pairs. The errorBoundary titles narrow from the app to a feature
 * to a component. Names in double braces are filled in at display time and must stay untranslated:
 * name "Demo" and folder "Filmes" make copyDone read “Demo” foi salvo na pasta “Filmes”.
 * copyFailed exists at two levels with different meanings, so keep the nesting.
 */
export default {
  app: {
    notices: 'Avisos',
    routeError: {
      causeDamaged:
        'Um arquivo deste projeto está danificado e não pode ser lido. Recupere-o de um backup ou mova o projeto para a lixeira.',
      title: 'Algo deu errado',
      description: 'O Quobrix Studio não conseguiu terminar de carregar esta página.',
      projectNotFoundTitle: 'Este projeto não foi encontrado',
      projectNotFoundDescription:
        'Ele pode ter sido movido ou excluído, ou o link é antigo. Os outros projetos do seu espaço de trabalho continuam lá.',
      pageNotFoundTitle: 'Esta página não existe',
      pageNotFoundDescription: 'O endereço pode estar errado ou o link é antigo. Seus projetos continuam lá.',
      backToProjects: 'Voltar aos projetos',
      supportHint: 'Se precisar de ajuda, copie os detalhes do erro e envie-os aos desenvolvedores.',
      copyDetails: 'Copiar detalhes do erro',
      detailsCopied: 'Os detalhes do erro foram copiados',
      copyFailed: 'Não foi possível copiar os detalhes do erro',
      causePermission:
        'O Quobrix Studio perdeu a permissão para usar a pasta do espaço de trabalho. Reconecte-a ou escolha outra.',
      causeMissing:
        'A pasta do espaço de trabalho não foi encontrada. Ela pode ter sido movida, renomeada ou excluída.',
      causeUnsupported:
        'A pasta do espaço de trabalho está em uma unidade que não oferece tudo de que o Quobrix Studio precisa, como é comum em pastas de rede ou sincronizadas com a nuvem. Uma pasta em um disco local costuma resolver.',
    },
    errorBoundary: {
      appError: 'O Quobrix Studio encontrou um problema',
      featureError: 'Algo deu errado aqui',
      componentError: 'Não foi possível mostrar esta parte',
      unexpectedError: 'Ocorreu um erro inesperado.',
      tryAgain: 'Tentar de novo',
      reloadPage: 'Recarregar a página',
    },
    projectSaveFailed: 'Não foi possível salvar o projeto',
    storageFull: 'Não há mais espaço. Libere espaço no disco ou exclua mídias de que nenhum projeto precisa.',
    copyRunning: 'Copiando “{{name}}”…',
    copyDone: '“{{name}}” foi salvo na pasta “{{folder}}”',
    copyFailed: 'Não foi possível salvar a cópia',
  },
}
