// `kest` for agents on servers: a small program there, and a way from it to this computer through the connection that is open.
// The program outlives the connection, so each new one lays the way anew.
import type { Facts, RemoteMachine } from '../machines/index.ts';

/** What the servers of these systems have is Perl, without most of its modules. */
const PROGRAM = String.raw`#!/usr/bin/env perl
use strict;
use Socket;

my $taken;
sub gone {
  print STDERR 'Kestrun: ', $taken
    ? "the connection was lost before the answer came. The command may have run: look before you run it again.\n"
    : "it is out of reach now, so nothing was run. Try again later.\n";
  exit 75;
}

sub text {
  my ($text) = @_;
  $text =~ s/([\\"\x00-\x1f\x7f])/sprintf '\\u%04x', ord $1/ge;
  return qq("$text");
}

sub encoded {
  my ($bytes) = @_;
  my $text = join '', map { my $line = substr pack('u', $_), 1; chomp $line; $line } $bytes =~ /(.{1,45})/gs;
  $text =~ tr#${'`'} -_#AA-Za-z0-9+/#;
  my $rest = (3 - length($bytes) % 3) % 3;
  substr($text, -$rest) = '=' x $rest if $rest;
  return $text;
}

sub decoded {
  my ($text) = @_;
  $text =~ tr#A-Za-z0-9+/##cd;
  $text =~ tr#A-Za-z0-9+/# -_#;
  return join '', map { unpack 'u', chr(32 + int(length($_) * 3 / 4)) . $_ } $text =~ /(.{1,60})/gs;
}

if (!$ENV{KESTRUN_CARD} || !$ENV{KESTRUN_CARD_KEY}) {
  print STDERR "Kestrun: KESTRUN_CARD and KESTRUN_CARD_KEY are not set here, so nothing was run.\n";
  exit 75;
}
my ($folder) = $0 =~ m{^(.*)/};
socket(my $way, PF_UNIX, SOCK_STREAM, 0) or gone;
connect($way, pack_sockaddr_un("$folder/socket")) or gone;
$SIG{PIPE} = 'IGNORE';
select((select($way), $| = 1)[0]);
$| = 1;
chomp(my $cwd = ${'`'}pwd${'`'});
my $args = join ',', map { text $_ } @ARGV;
my ($card, $key) = map { text $_ } @ENV{'KESTRUN_CARD', 'KESTRUN_CARD_KEY'};
print $way qq({"card":$card,"key":$key,"tool":"kest","args":[$args],"cwd":@{[text $cwd]}}\n);
while (my $line = <$way>) {
  $taken = 1;
  print STDOUT decoded($1) if $line =~ /"out":"([^"]*)"/;
  print STDERR decoded($1) if $line =~ /"err":"([^"]*)"/;
  exit $1 if $line =~ /"exit":(\d+)/;
  if ($line =~ /"own":true/) { print STDERR "kest: command not found\n"; exit 127 }
  next unless $line =~ /"reads":true/;
  my $bytes = '';
  my $count = -t STDIN ? 0 : sysread STDIN, $bytes, 45000;
  print $way $count ? '{"in":"' . encoded($bytes) . qq("}\n) : qq({"end":true}\n);
}
gone;
`;

/** `$1` tells this engine from those of other computers. What an old connection has left would be in the way. */
const INSTALL = `
umask 077
folder=$HOME/.cache/kestrun/tools-$1
command -v perl >/dev/null && mkdir -p "$folder" && cat >"$folder/new" && chmod 700 "$folder/new" || exit 1
mv "$folder/new" "$folder/kest" && rm -f "$folder/socket" && printf %s "$folder"
`;

/** A socket's path has a limit. */
const LONGEST_PATH = 100;

export interface AfarOptions {
  /** Where this computer hears them. */
  readonly socket: string;
  /** This engine's name on every server. */
  readonly id: string;
  host(alias: string): RemoteMachine;
}

export class Afar {
  private readonly options: AfarOptions;
  /** By connection. */
  private readonly ways = new WeakMap<Facts, Promise<string | null>>();

  constructor(options: AfarOptions) {
    this.options = options;
  }

  /** Where the program lies on the server; null when it cannot work there. */
  async folderOn(alias: string): Promise<string | null> {
    const machine = this.options.host(alias);
    const facts = await machine.reach();
    const way = this.ways.get(facts) ?? this.lay(machine).catch(() => null);
    this.ways.set(facts, way);
    return way;
  }

  private async lay(machine: RemoteMachine): Promise<string | null> {
    const { id, socket } = this.options;
    const { code, stdout: folder } = await machine.run(['sh', '-c', INSTALL, 'sh', id], Buffer.from(PROGRAM));
    if (code !== 0 || folder.length > LONGEST_PATH) return null;
    return (await machine.ports.lead(`${folder}/socket`, socket)) ? folder : null;
  }
}
