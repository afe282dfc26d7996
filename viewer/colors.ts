// Which parts of a program look alike. The style sheet gives each class its colour.
import { tagHighlighter, tags } from '@lezer/highlight';

/**
 * The order of the entries does not matter: a tag takes the class of its most specific entry, or
 * else of a tag that it derives from. So a special string gets `c-special` and any other
 * `c-string`, and a line comment finds `c-comment` through `tags.comment`. A variable's name has
 * an entry only as a function; a plain one gets no class and keeps the text's own colour.
 */
export const colors = tagHighlighter([
  { tag: [tags.keyword, tags.modifier, tags.operatorKeyword, tags.self], class: 'c-keyword' },
  { tag: [tags.string, tags.character, tags.attributeValue], class: 'c-string' },
  { tag: [tags.regexp, tags.escape, tags.special(tags.string)], class: 'c-special' },
  { tag: [tags.number, tags.bool, tags.atom, tags.null, tags.unit, tags.color], class: 'c-value' },
  { tag: [tags.function(tags.variableName), tags.function(tags.propertyName), tags.macroName], class: 'c-function' },
  { tag: [tags.typeName, tags.className, tags.namespace, tags.tagName, tags.monospace], class: 'c-type' },
  { tag: [tags.attributeName, tags.propertyName, tags.labelName], class: 'c-property' },
  { tag: tags.definition(tags.propertyName), class: 'c-property' },
  { tag: [tags.comment, tags.docComment], class: 'c-comment' },
  { tag: [tags.meta, tags.processingInstruction, tags.documentMeta], class: 'c-meta' },
  { tag: [tags.punctuation, tags.bracket, tags.operator, tags.separator], class: 'c-sign' },
  { tag: tags.heading, class: 'c-heading' },
  { tag: tags.strong, class: 'c-strong' },
  { tag: tags.emphasis, class: 'c-emphasis' },
  { tag: [tags.link, tags.url], class: 'c-link' },
  { tag: tags.strikethrough, class: 'c-struck' },
  { tag: tags.inserted, class: 'c-added' },
  { tag: tags.deleted, class: 'c-removed' },
]);
