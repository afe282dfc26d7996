/*
 * Checks `pictureOf` by its pixels: the picture is decoded, drawn on a canvas and sampled at
 * chosen places.
 */
import { expect, test } from 'vitest';
import { pictureOf } from './picture.ts';

const BLUE = [0, 0, 255, 255];

test('a picture has the element’s fill, its drawing, and each line of its text where the page has it', async () => {
  // Lies above the visible page, so the test also shows that an element off screen is drawn.
  document.body.innerHTML = `<div style="position: fixed; top: -200px; width: 100px; height: 80px; background: #00f; color: #fff">
    <svg viewBox="0 0 10 10" width="20" height="20" style="display: block"><path d="M0 0h10v10h-10z" fill="#f00"/></svg>
    <span style="font: 20px/30px monospace">MMM<br>MMM MMM</span></div>`;
  const element = document.body.firstElementChild as HTMLElement;
  const image = new Image();
  image.src = pictureOf(element);
  await image.decode();
  const canvas = new OffscreenCanvas(100, 80);
  const pen = canvas.getContext('2d')!;
  // Drawn at 100 by 80 whatever the screen's pixel ratio, so the places below are in CSS pixels.
  pen.drawImage(image, 0, 0, 100, 80);
  const at = (x: number, y: number) => [...pen.getImageData(x, y, 1, 1).data];
  const hasInk = (top: number, left: number) => {
    const { data } = pen.getImageData(left, top, 30, 30);
    // Looks only at the red channel: 0 in the blue ground, 255 in white text.
    return data.some((value, index) => index % 4 === 0 && value > 128);
  };
  expect([at(10, 10), at(90, 10)]).toEqual([[255, 0, 0, 255], BLUE]);
  // The first line, `MMM`, ends before x = 50; the second reaches beyond it.
  expect([hasInk(20, 0), hasInk(20, 50), hasInk(50, 0), hasInk(50, 50)]).toEqual([true, false, true, true]);
});
