// Makes a part of the page the same as a fresh one at the least cost. What has not changed keeps its layout and the person's
// selection, and a list, a table or a text that has grown only takes what is new.

export function follow(old: Node, fresh: Node): void {
  const known = [...old.childNodes];
  const nodes = [...fresh.childNodes];
  for (const [index, node] of nodes.entries()) {
    const there = known[index];
    if (!there) old.appendChild(node);
    else if (!there.isEqualNode(node) && !grew(there, node)) there.replaceWith(node);
  }
  for (const gone of known.slice(nodes.length)) gone.remove();
}

/** Answers false when they are not of one kind. */
function grew(old: Node, fresh: Node): boolean {
  if (old instanceof Text && fresh instanceof Text) {
    if (fresh.data.startsWith(old.data)) old.appendData(fresh.data.slice(old.data.length));
    else old.data = fresh.data;
    return true;
  }
  if (!old.cloneNode().isEqualNode(fresh.cloneNode())) return false;
  follow(old, fresh);
  return true;
}
