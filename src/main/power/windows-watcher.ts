// A hidden script that outlives this process and gives the lid's action back when it ends suddenly. While the token file
// exists, the lid is held; an orderly release deletes the file, and the script leaves without doing anything.
import { spawn } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Log } from '../desktop.ts';

const SCRIPT = String.raw`# Kestrun: gives the lid's action back if the app closes suddenly.
param([int]$AppPid, [string]$Token, [string]$Marker)
$ErrorActionPreference = 'SilentlyContinue'
$started = (Get-Process -Id $AppPid).StartTime
while ($started -and (Test-Path -LiteralPath $Token)) {
  $app = Get-Process -Id $AppPid
  if (-not $app -or $app.StartTime -ne $started) { break }
  Start-Sleep -Seconds 2
}
if ((Test-Path -LiteralPath $Token) -and (Test-Path -LiteralPath $Marker)) {
  $was = Get-Content -LiteralPath $Marker -Raw | ConvertFrom-Json
  $now = @(powercfg /qh $was.scheme SUB_BUTTONS LIDACTION |
    Where-Object { $_ -match '0x[0-9a-f]{8}\s*$' } | ForEach-Object { ($_.Trim() -split '\s+')[-1] })
  if ($now.Count -ge 2) {
    $ac = [Convert]::ToInt32($now[-2], 16)
    $dc = [Convert]::ToInt32($now[-1], 16)
    if ($ac -eq 0 -and $was.ac -ne 0) { powercfg /setacvalueindex $was.scheme SUB_BUTTONS LIDACTION $was.ac }
    if ($dc -eq 0 -and $was.dc -ne 0) { powercfg /setdcvalueindex $was.scheme SUB_BUTTONS LIDACTION $was.dc }
    if ("$(powercfg /getactivescheme)" -like "*$($was.scheme)*") { powercfg /setactive $was.scheme }
    Remove-Item -LiteralPath $Marker
  }
}
Remove-Item -LiteralPath $Token
`;

/** The arguments with which one PowerShell starts another that is not this process's child. */
export function watcherLauncher(script: string, args: readonly string[]): string[] {
  const options = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-WindowStyle', 'Hidden', '-File'];
  const items = [...options, script, ...args]
    .map((item) => (/\s/.test(item) ? `"${item}"` : item))
    .map((item) => `'${item.replace(/['\u2018-\u201b]/g, '$&$&')}'`); // to PowerShell, typographic ones are quotes too
  const command = `Start-Process -FilePath powershell.exe -WindowStyle Hidden -ArgumentList @(${items.join(',')})`;
  return ['-NoProfile', '-NonInteractive', '-EncodedCommand', Buffer.from(command, 'utf16le').toString('base64')];
}

/** Without it the lid is still given back at the end, or by the next start. */
export function startWatcher(pid: number, token: string, marker: string, log: Log): void {
  const failed = (error: unknown): void => log('[acordado] o vigia da tampa não subiu:', error);
  const script = join(dirname(marker), 'vigia-tampa.ps1');
  const args = watcherLauncher(script, ['-AppPid', String(pid), '-Token', token, '-Marker', marker]);
  try {
    writeFileSync(script, SCRIPT);
    const launcher = spawn('powershell.exe', args, { windowsHide: true, stdio: 'ignore' });
    launcher.on('error', failed);
    launcher.on('exit', (code) => code && log(`[acordado] o lançador do vigia saiu com ${code}`));
  } catch (error) {
    failed(error);
  }
}
