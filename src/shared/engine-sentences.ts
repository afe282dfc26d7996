// What the engine says to a person when something fails, in the words in which it says it. The window tells it in its own
// language. A sentence that does not stand here, and what other programs printed, shows as it came.

type Translate = (text: string, ...args: readonly string[]) => string;

/** Each stands for the whole message. Where two fit, the first one counts. */
export const SENTENCES = [
  // servers
  'A chave de “%@” ainda não foi confirmada.',
  'A chave de “%@” mudou e nada foi enviado.',
  'O programa ssh não está instalado neste computador.',
  '“%@” não aceitou a senha de %@.',
  '“%@” não aceitou a chave de %@.',
  '“%@” não aceitou nenhuma chave deste computador para %@.',
  'A chave %@ não está neste computador.',
  'O endereço %@ não foi encontrado.',
  '%@ recusou a conexão na porta %@.',
  '“%@” não respondeu a tempo.',
  'Não deu para chegar a “%@”.',
  'Não deu para conectar a “%@”: %@',
  'Não deu para conectar a “%@”.',
  'A conexão com “%@” caiu.',
  'O servidor mudou enquanto conectava.',
  'Não achei a senha de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
  'Não achei a chave privada de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
  'Não achei a senha da chave de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
  'Não consegui abrir a chave privada: ela está incompleta, ou a senha dela não confere.',
  'Este servidor não está mais na lista.',
  'O servidor deste terminal não está mais na lista.',
  'o servidor já não mostra esta chave. Conecte de novo para conferi-la.',
  'o servidor não guardou %@: %@',
  'o servidor não guardou %@',

  // drawings
  'O desenho mudou desde então.',
  'O desenho não existe mais.',
  'O desenho ficou grande demais: tire uma imagem.',

  // what a server's settings may hold
  'o host só pode ter letras, números, pontos, hífens e dois-pontos.',
  'a porta vai de 1 a 65535.',
  'o usuário tem caracteres que o ssh não aceita.',
  'o caminho da chave tem caracteres de controle.',
  'as variáveis de ambiente precisam ter a forma NOME=valor, uma por linha.',
  'os saltos voltam para este mesmo servidor.',
  'o servidor do salto não existe mais.',

  // terminals and agents
  'Este terminal não existe mais.',
  'este terminal não existe mais.',
  'Não deu para entregar as variáveis ao terminal.',
  'O tmux não abriu a sessão: %@',
  'O tmux não encerrou a sessão: %@',
  'A sessão %@ não está mais rodando.',
  'O agente não recomeçou: %@',
  'o agente não fechou',
  'o agente não abriu de novo',
  'Não há mais um agente aberto à mão neste terminal.',
  'Nenhum agente deste computador respondeu: instale o Claude Code ou o Codex e entre na sua conta.',

  // the first setup
  'Já há uma instalação ou entrada em andamento.',
  'Não dá para instalar isto por aqui.',
  'O shell não respondeu.',

  // chats
  'Este cartão não existe mais.',
  'Este agente não tem chat.',
  'O terminal abre quando o agente terminar.',
  'Esta conversa foi para a tela do agente. Feche essa tela antes de continuar aqui.',
  'O %@ não foi encontrado nesta máquina.',
  'O %@ não abriu: %@',
  'O %@ não abriu.',
  'A conexão com o servidor caiu. Conectando de novo…',

  // accounts
  'Esta conta não existe mais.',
  'Esta conta é de outro agente.',
  'Escolha outra pasta: %@ já tem outro uso.',
  'A pasta %@ já existe e não está vazia: importe-a.',
  'A pasta %@ já é de outra conta.',
  'A pasta %@ não pode ir para a lixeira.',
  'A pasta não foi para a lixeira: %@',
  'Não deu para criar a pasta %@: %@',
  '%@ é um arquivo, não uma pasta.',

  // cloud accounts
  'Outro login já espera no navegador.',
  'O login não terminou.',
  'A AWS não respondeu. Confira a rede e teste de novo.',
  'O gcloud não está instalado neste computador.',
  'O AWS CLI não está instalado neste computador.',
  'Entre primeiro na conta.',

  // the voice
  'O cofre do sistema não apagou a chave.',

  // portals
  'Este perfil não existe mais.',
  'Já existe um perfil com este nome.',
  'O servidor não abriu um caminho até a porta %@: %@',

  // workspaces and their history
  'O workspace não existe mais.',
  'O cartão não existe mais.',
  'O cartão não está mais no histórico.',
  'O cartão não está em uma pasta.',
  'O grupo não existe mais.',
  'O grupo salvo não existe mais.',
  'O grupo já está aberto. Abra uma cópia dele.',
  'Os cartões não existem mais.',
  'Os cartões copiados não existem mais.',
  'Os cartões mudaram desde então.',
  'Não há cartões para mover.',
  'Este motor ainda não faz essa mudança.',

  // all of it
  'Confirme primeiro que é você.',
  'O sistema não confirmou que é você.',
  'O disco está cheio.',
  'sem conexão com o motor',

  // files and git; the last ones would fit others too
  'Digite um nome.',
  'Esse nome não pode ser usado.',
  'O nome não pode ter nenhum destes caracteres: \\ / : * ? " < > |',
  'O nome não pode ter “/”.',
  'O nome não pode ter caracteres de controle.',
  'No Windows, o nome não pode terminar com ponto ou espaço.',
  '“%@” é um nome reservado do Windows.',
  'O nome é longo demais (até 255 caracteres).',
  'Já existe um item com esse nome.',
  'Sem permissão para criar pastas em %@.',
  'Não consegui criar a pasta (erro %@).',
  'A pasta %@ tem itens demais para aparecer aqui.',
  'A pasta %@ não pode mudar de lugar nem ser apagada.',
  'A pasta %@ não existe mais.',
  'Uma pasta não pode ir para dentro dela mesma.',
  'Não dá para copiar um item sobre ele mesmo.',
  'O item está dentro da pasta que seria substituída.',
  'Alguns itens não cabem na lixeira.',
  'A cópia parou: %@',
  'O que estava em %@ ficou em %@.',
  'O arquivo mudou no disco desde que foi lido.',
  'O caractere “%@” não existe na codificação deste arquivo.',
  'Os links de %@ não levam a nada.',
  'Não consegui ler %@.',
  'Não consegui mexer em %@ (%@).',
  'Sem permissão para mexer em %@.',
  'O disco de %@ só pode ser lido.',
  '%@ não é um caminho inteiro.',
  '%@ não é um arquivo comum.',
  '%@ não é uma pasta.',
  '%@ é uma pasta.',
  '%@ está em uso.',
  '%@ não existe mais.',
  'O servidor não guardou %@.',
  'O servidor recusou: %@',
  'A conexão com o servidor caiu.',
  'Nenhum agente está rodando neste terminal.',
  'O tmux não levou o texto: %@',
  'Demorou demais e foi parado.',
  'O git demorou demais e foi parado.',
  'O git recusou.',
  'Este repositório não tem um remoto.',
  'O stash mudou desde então. Abra a lista de novo.',
  '“%@” não é um nome do git.',
  '%@ não é um caminho deste repositório.',
  '%@ não tem mais conflito.',
];

const patternOf = (sentence: string) =>
  new RegExp(`^${sentence.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replaceAll('%@', '(.+?)')}$`, 's');

let patterns: ReadonlyMap<string, RegExp> | undefined;

export function sentenceText(message: string, t: Translate): string {
  patterns ??= new Map(SENTENCES.map((sentence) => [sentence, patternOf(sentence)]));
  for (const [sentence, pattern] of patterns) {
    const found = pattern.exec(message);
    if (found) return t(sentence, ...found.slice(1));
  }
  return message;
}
