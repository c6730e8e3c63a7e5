export type ConfettiOptions = {
  readonly "particle-count"?: number;
  /** The way they fly, in degrees: 90 is straight up. */
  readonly angle?: number;
  /** The angle, in degrees, over which the pieces fly apart. */
  readonly spread?: number;
  /** Where they start, as parts of the window's width and height. */
  readonly origin?: { readonly x?: number; readonly y?: number };
};

const accents = ["--red-50", "--violet-50", "--blue-50", "--teal-50", "--green-50", "--lime-50"];
const FRAMES = 200;

/** Throws pieces of paper over the page once; nothing for people who want less motion. */
export function playConfetti(window: Window, options: ConfettiOptions): void {
  const { document, innerWidth: width, innerHeight: height } = window;
  if (window.matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const canvas = document.createElement("canvas");
  const paint = canvas.getContext("2d");
  if (!paint) return;
  canvas.width = width;
  canvas.height = height;
  canvas.style.cssText = "position:fixed;inset:0;pointer-events:none;z-index:20000";
  document.body.append(canvas);

  const style = window.getComputedStyle(document.documentElement);
  const colors = accents.map((name) => style.getPropertyValue(name).trim()).filter(Boolean);
  const { "particle-count": count = 100, angle: way = 90, spread = 70, origin = {} } = options;
  const pieces = Array.from({ length: count }, (_, index) => {
    const angle = ((-way + (Math.random() - 0.5) * spread) * Math.PI) / 180;
    const speed = 20 + Math.random() * 25;
    return {
      x: (origin.x ?? 0.5) * width,
      y: (origin.y ?? 0.7) * height,
      dx: Math.cos(angle) * speed,
      dy: Math.sin(angle) * speed,
      turn: Math.random() * 6,
      color: colors[index % colors.length] ?? style.color,
    };
  });

  let frame = 0;
  const draw = () => {
    frame += 1;
    if (frame > FRAMES) {
      canvas.remove();
      return;
    }
    paint.clearRect(0, 0, width, height);
    paint.globalAlpha = 1 - frame / FRAMES;
    for (const piece of pieces) {
      piece.dx *= 0.92;
      piece.dy = piece.dy * 0.92 + 0.6;
      piece.x += piece.dx;
      piece.y += piece.dy;
      piece.turn += 0.1;
      paint.fillStyle = piece.color;
      paint.fillRect(piece.x, piece.y, 8 * Math.abs(Math.cos(piece.turn)) + 1, 6);
    }
    window.requestAnimationFrame(draw);
  };
  window.requestAnimationFrame(draw);
}
